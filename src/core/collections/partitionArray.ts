/**
 * Moves the elements that meet a criterion to the front, in no fixed order, and returns how many they are:
 * the index of the first that doesn't.
 */
export function partitionArray<T>(array: T[], criterion: (element: T) => boolean): number {
  let index = 0;
  let end = array.length;
  while (index < end) {
    const element = array[index];
    if (criterion(element)) {
      index++;
    } else {
      end--;
      array[index] = array[end];
      array[end] = element;
    }
  }
  return index;
}
