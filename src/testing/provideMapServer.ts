/*
 * Runs one map server for the whole project, provides its origin to the tests and returns the
 * teardown.
 */
import type { TestProject } from "vitest/node";
import { MapServer } from "./MapServer.ts";

/** Starts what `mapServerOrigin.ts` names. */
export default async function provideMapServer(project: TestProject): Promise<() => void> {
  const server = await MapServer.start();
  server.allowsPages = true;
  project.provide("mapServerOrigin", server.origin);
  return () => server[Symbol.dispose]();
}
