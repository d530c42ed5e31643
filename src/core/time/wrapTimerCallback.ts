/**
 * Runs a timer's work with a promise of its completion in `pending`. Success takes the promise out again;
 * a failure leaves it there, rejected, for code that awaits the set.
 */
export async function wrapTimerCallback(
  pending: Set<Promise<void>>,
  callback: () => void | Promise<void>,
): Promise<void> {
  const { promise, resolve, reject } = Promise.withResolvers<void>();
  promise.catch(() => {}); // Nobody may be awaiting the set yet.
  pending.add(promise);
  try {
    await callback();
    resolve();
    pending.delete(promise);
  } catch (error) {
    reject(error);
  }
}
