type Host = { global_CollaborationOngoing?: boolean } | undefined;

const host = (): Host => (globalThis as { orvella?: Host }).orvella;

/** People edit the map together: nobody can discard what they have changed, so it is saved without a question. */
export const isEditedTogether = (): boolean => host()?.global_CollaborationOngoing === true;

export function endTogether(): void {
  const shared = host();
  if (shared) shared.global_CollaborationOngoing = false;
}
