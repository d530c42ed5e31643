import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";

/** How a box lies relative to what is searched. Boxes within one that is outside or inside are so, too. */
type BoxPlace = "outside" | "crossing" | "inside";

/** Is given the box of an element with the halves of its id, or one around many with zeros. */
export type BoxTest = (
  x0: number,
  y0: number,
  z0: number,
  x1: number,
  y1: number,
  z1: number,
  idLower: number,
  idUpper: number,
) => BoxPlace;

export interface FoundBoxes {
  /** The ids of elements whose boxes are inside, lower and upper half, in no order. */
  readonly inside: Uint32Array<ArrayBuffer>;
  /** All others that aren't outside, and those whose ids are too large for numbers. */
  readonly others: readonly { readonly id: bigint; readonly isInside: boolean }[];
}

/** Bytes of a node before its boxes, and of each box: its id, then low and high x, y, z. */
const headSize = 4;
const boxSize = 32;
/** Ids with a higher upper half are too large for numbers. */
const highestUpper = 2 ** 21 - 1;

/**
 * Searches the boxes of all elements in space. It reads the nodes of the index as SQLite keeps them, since most are outside or
 * inside as a whole: asking for a row for each box takes ten times as long.
 */
export function searchBoxes(connection: SqliteConnection, place: BoxTest, isCanceled: () => boolean): FoundBoxes {
  let inside = new Uint32Array(1024);
  let length = 0;
  const others: { id: bigint; isInside: boolean }[] = [];
  const statement = connection.prepare("SELECT data FROM qvf_Spatial_node WHERE nodeno=?");
  const readNode = (id: number) => {
    connection.shareReads();
    const [bytes] = (statement.get(id) as unknown as [Uint8Array] | undefined) ?? [new Uint8Array(headSize)];
    return new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  };
  const visit = (node: DataView, height: number, isWhole: boolean) => {
    const end = headSize + boxSize * node.getUint16(2);
    if (inside.length < length + end / (boxSize / 2)) {
      const larger = new Uint32Array(2 * inside.length);
      larger.set(inside);
      inside = larger;
    }
    for (let at = headSize; at < end; at += boxSize) {
      const upper = node.getUint32(at);
      const lower = node.getUint32(at + 4);
      const found = isWhole
        ? "inside"
        : place(
            node.getFloat32(at + 8),
            node.getFloat32(at + 16),
            node.getFloat32(at + 24),
            node.getFloat32(at + 12),
            node.getFloat32(at + 20),
            node.getFloat32(at + 28),
            height === 0 ? lower : 0,
            height === 0 ? upper : 0,
          );
      if (found === "outside") continue;
      const isInside = found === "inside";
      if (height > 0) {
        if (isCanceled()) return;
        visit(readNode(upper * 2 ** 32 + lower), height - 1, isInside);
      } else if (isInside && upper <= highestUpper) {
        inside[length++] = lower;
        inside[length++] = upper;
      } else others.push({ id: node.getBigInt64(at), isInside });
    }
  };
  const root = readNode(1);
  visit(root, root.getUint16(0), false);
  return { inside: inside.subarray(0, length), others };
}
