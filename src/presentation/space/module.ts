/** What is loaded when somebody goes into 3D. */
export { idleState3D } from './idleStates3D.ts';
export { Stage } from './stage.ts';
