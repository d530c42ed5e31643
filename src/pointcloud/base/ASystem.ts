/** The clock and the checks of point clouds. */
interface SystemServices {
  /** When this code was loaded, in milliseconds. */
  readonly TIME0: number;
  /** Seconds since `TIME0`, with fraction. All times of point clouds are in them. */
  time(): number;
  /** Throws unless the condition holds. */
  assert0(condition: boolean, message: string): asserts condition;
  /** Throws if the condition holds. */
  assertNot(condition: boolean, message: string): void;
}

export const ASystem: SystemServices = {
  TIME0: Date.now(),

  time() {
    return (Date.now() - ASystem.TIME0) / 1000;
  },

  assert0(condition, message) {
    if (!condition) throw new Error(`Assert failed: ${message}`);
  },

  assertNot(condition, message) {
    if (condition) throw new Error(`AssertNot failed: ${message}`);
  },
};
