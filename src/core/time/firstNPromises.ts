/**
 * The values of the first `n` promises to be fulfilled, in that order.
 * A rejection counts only while the result is still open.
 */
export function firstNPromises<T>(n: number, promises: readonly PromiseLike<T>[]): Promise<T[]> {
  if (!(n > 0 && n <= promises.length)) {
    return Promise.reject(new RangeError(`Can't wait for ${n} of ${promises.length} promises`));
  }
  return new Promise((resolve, reject) => {
    const values: T[] = [];
    for (const promise of promises) {
      promise.then((value) => {
        if (values.length < n && values.push(value) === n) resolve(values);
      }, reject);
    }
  });
}
