// Pages reckon with the same states.
export * from '../../src/history/sharing/states.ts';
