/** The name of an object in a store: the parts of its path. */
export interface ObjectReference {
  readonly baseDirectory: string;
  readonly relativeDirectory?: string;
  readonly objectName: string;
}

/**
 * Returns the name that a tile has in a store, which backend and page share.
 * @param guid of the model's geometry; the changeset counts only without it
 */
export function getTileObjectReference(
  varnixId: string,
  changesetId: string | undefined,
  treeId: string,
  contentId: string,
  guid?: string,
): ObjectReference {
  const relativeDirectory = `tiles/${treeId}/${guid ?? changesetId}`;
  return { baseDirectory: varnixId, relativeDirectory, objectName: contentId };
}
