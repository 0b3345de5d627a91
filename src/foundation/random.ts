/** The one source of random numbers, from 0 up to but not including 1. Tests replace `next`. */
export const random: { next: () => number } = { next: () => Math.random() };
