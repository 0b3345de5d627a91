/** A request that cannot be done. The caller is told why, and nothing has changed. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message);
  }
}
