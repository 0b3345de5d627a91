/** What `yjs` uses of `lib0/logging`, without the colours for which that library is large. */
export const { log: print, warn } = console;
export const [BOLD, UNBOLD, ORANGE, RED] = ['', '', '', ''];
