const arraysPerBlock = 64;

/**
 * Makes a function that gives zeroed arrays of one length. Typed arrays of more than 64 bytes get memory of their own
 * from the system, which takes five to ten times as long as all the rest of making a matrix: so matrices share blocks.
 */
export function blockAllocator(length: number): () => Float64Array {
  const bytesPerArray = length * Float64Array.BYTES_PER_ELEMENT;
  const bytesPerBlock = arraysPerBlock * bytesPerArray;
  let block = new ArrayBuffer(bytesPerBlock);
  let usedBytes = 0;
  return () => {
    if (usedBytes === bytesPerBlock) {
      block = new ArrayBuffer(bytesPerBlock);
      usedBytes = 0;
    }
    const array = new Float64Array(block, usedBytes, length);
    usedBytes += bytesPerArray;
    return array;
  };
}
