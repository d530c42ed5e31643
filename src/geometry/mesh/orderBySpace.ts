/**
 * The order of boxes in which each run of `groupSize` lies close together, and so does each run of as many runs.
 * @param boxes six numbers a box: low x, y and z, then the high ones
 */
export function orderBySpace(boxes: Float64Array, groupSize: number): Uint32Array {
  const count = boxes.length / 6;
  const order = new Uint32Array(count);
  /** Twice the centres of the boxes, in the order */
  const centers = new Float64Array(3 * count);
  for (let i = 0; i < count; i++) {
    order[i] = i;
    for (let k = 0; k < 3; k++) centers[3 * i + k] = boxes[6 * i + k] + boxes[6 * i + 3 + k];
  }
  const stack = [0, count];
  while (stack.length > 0) {
    const end = stack.pop() ?? 0;
    const start = stack.pop() ?? 0;
    const length = end - start;
    if (length <= groupSize) continue;
    let unit = groupSize;
    while (unit * groupSize < length) unit *= groupSize;
    const middle = start + unit * Math.max(1, Math.round(length / unit / 2));
    selectNth(order, centers, start, end - 1, middle, findLongestAxis(centers, start, end));
    stack.push(start, middle, middle, end);
  }
  return order;
}

function findLongestAxis(centers: Float64Array, start: number, end: number): number {
  let longest = 0;
  let longestLength = -1;
  for (let axis = 0; axis < 3; axis++) {
    let low = Number.POSITIVE_INFINITY;
    let high = Number.NEGATIVE_INFINITY;
    for (let i = 3 * start + axis; i < 3 * end; i += 3) {
      const value = centers[i];
      if (value < low) low = value;
      if (value > high) high = value;
    }
    if (high - low > longestLength) {
      longest = axis;
      longestLength = high - low;
    }
  }
  return longest;
}

/** Puts what is smaller along the axis before the nth place, and what is larger after it (Hoare's selection). */
function selectNth(
  order: Uint32Array,
  centers: Float64Array,
  start: number,
  last: number,
  nth: number,
  axis: number,
): void {
  let left = start;
  let right = last;
  while (right > left) {
    const a = centers[3 * left + axis];
    const b = centers[3 * ((left + right) >> 1) + axis];
    const c = centers[3 * right + axis];
    const pivot = Math.max(Math.min(a, b), Math.min(Math.max(a, b), c));
    let i = left;
    let j = right;
    while (i <= j) {
      while (centers[3 * i + axis] < pivot) i++;
      while (centers[3 * j + axis] > pivot) j--;
      if (i > j) break;
      swap(order, centers, i, j);
      i++;
      j--;
    }
    if (nth <= j) right = j;
    else if (nth >= i) left = i;
    else return;
  }
}

function swap(order: Uint32Array, centers: Float64Array, i: number, j: number): void {
  const index = order[i];
  order[i] = order[j];
  order[j] = index;
  for (let k = 0; k < 3; k++) {
    const value = centers[3 * i + k];
    centers[3 * i + k] = centers[3 * j + k];
    centers[3 * j + k] = value;
  }
}
