import { LogCategory } from "#common/host/LogCategory.ts";
import { Logger } from "#core/logging/Logger.ts";

type Module = Readonly<Record<string, unknown>>;

/** Returns all that a module exports, and what others export besides. Where names meet, the module's own value stays. */
export function extendBarrel(barrel: Module, ...subpathModules: readonly Module[]): Module {
  const extended: Record<string, unknown> = { ...barrel };
  for (const module of subpathModules)
    for (const [name, value] of Object.entries(module)) {
      if (name === "default" || name === "__esModule") continue;
      if (!Object.hasOwn(extended, name)) extended[name] = value;
      else if (extended[name] !== value)
        Logger.logWarning(
          LogCategory.Frontend,
          `extendBarrel: subpath export "${name}" differs from barrel — barrel version kept`,
        );
    }
  return extended;
}
