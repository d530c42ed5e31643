import { inject } from "vitest";

declare module "vitest" {
  interface ProvidedContext {
    mapServerOrigin: string;
  }
}

/** The origin of a real `MapServer`, for tests in the browser, which can't start one. */
export const mapServerOrigin = inject("mapServerOrigin");
