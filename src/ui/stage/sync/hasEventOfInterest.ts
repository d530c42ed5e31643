/** Returns whether one of the ids of interest is among those of a sync UI event, which are in lower case. */
export function hasEventOfInterest(eventIds: ReadonlySet<string>, idsOfInterest: readonly string[]): boolean {
  return idsOfInterest.some((id) => eventIds.has(id.toLowerCase()));
}
