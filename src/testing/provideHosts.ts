import { afterAll, beforeAll } from "vitest";
import { HostFolder } from "./HostFolder.ts";
import { HostUnderTest } from "./HostUnderTest.ts";

/** Gives the tests of a file hosts of several people on one machine, and ends them afterwards. */
export function provideHosts(env: NodeJS.ProcessEnv) {
  const folder = new HostFolder();
  /** In the order in which they were started. */
  const hosts: HostUnderTest[] = [];
  beforeAll(() => HostUnderTest.build());
  afterAll(async () => {
    for (const host of hosts) {
      host[Symbol.dispose]();
      await host.exited;
    }
    folder[Symbol.dispose]();
  });
  const start = async (profile: string) => {
    const host = await HostUnderTest.start({ folder, env }, profile);
    hosts.push(host);
    return host;
  };
  return { folder, hosts, start };
}
