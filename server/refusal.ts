/** A request that cannot be done. The caller is told why, and nothing has changed. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message);
  }
}

const FULL = new Refusal(507, 'The disk is full.');
const LOCKED = new Refusal(507, 'The service may not use its data folder.');

/** Faults of the disk, by the system's error code. Only the user can mend these. */
const DISK_FAULTS: Readonly<Record<string, Refusal>> = {
  ENOSPC: FULL,
  EDQUOT: FULL,
  EROFS: LOCKED,
  EACCES: LOCKED,
  EPERM: LOCKED,
};

export const diskFault = (error: unknown): Refusal | undefined =>
  error instanceof Error && 'code' in error ? DISK_FAULTS[String(error.code)] : undefined;

/** How to answer an error: those of a request keep their status and message, all others are faults of the service. */
export function refusalFor(error: unknown): Refusal {
  if (error instanceof Refusal) return error;
  const status = error instanceof Error && 'statusCode' in error ? Number(error.statusCode) : 500;
  if (error instanceof Error && status >= 400 && status !== 500) return new Refusal(status, error.message);
  return diskFault(error) ?? new Refusal(500, 'Something went wrong in the service.');
}
