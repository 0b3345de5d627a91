/** Drawn around selected topics and boundaries, a little wider than their outline. */
export const SELECTION = { color: '#6A76FF', extraWidth: 3 } as const;
