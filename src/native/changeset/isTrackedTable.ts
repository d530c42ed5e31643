/**
 * Whether the changes of a table belong into changesets. Triggers write the spatial index again from the elements;
 * SQLite keeps its own tables itself.
 */
export function isTrackedTable(name: string): boolean {
  return !/^(?:sqlite_|qvf_Spatial)/i.test(name);
}
