/** The page's services. What a host puts here before the document is ready stands in for the editor's own. */
export const emptyServices = (): object => ({ manipulator: {}, research: {}, simulate: {}, Aviary: {} });
