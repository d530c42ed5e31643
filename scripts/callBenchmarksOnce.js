// Takes the place of the measuring part of the test runner for `npm run bench -- --once`.

/** @typedef {() => unknown} Step */
/** @typedef {{ beforeAll?: Step, beforeEach?: Step, afterEach?: Step, afterAll?: Step }} Steps */

export default {
  /** @param {{ registrations: readonly { name: string, fn: Step, fnOpts?: Steps }[] }} group */
  async run({ registrations }) {
    for (const { fn, fnOpts: { beforeAll, beforeEach, afterEach, afterAll } = {} } of registrations)
      for (const step of [beforeAll, beforeEach, fn, afterEach, afterAll]) await step?.();
    return registrations.map(({ name }) => ({ name, latency: { mean: 0 } }));
  },
};
