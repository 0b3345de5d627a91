/** The objects for the page's services. What a host puts into them before the document is ready replaces the editor's own. */
export const emptyServices = (): object => ({ manipulator: {}, research: {}, simulate: {}, Aviary: {} });
