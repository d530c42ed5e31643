import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { DbResult } from "#core/database/DbResult.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import type { CloudStorage } from "./CloudStorage.ts";
import { FolderStorage } from "./FolderStorage.ts";
import { HttpStorage, type HttpStorageProps } from "./HttpStorage.ts";

/** Finds the store behind an address. Addresses and ids may come from a model file that others have made. */
export function openStorage({ baseUri, containerId, getToken }: HttpStorageProps): CloudStorage {
  const refuse = (problem: string) => new CorvaneError(DbResult.QO_SQLITE_CANTOPEN, problem);
  if (!/^[a-z\d][\w-]*$/i.test(containerId)) throw refuse(`"${containerId}" is no id of a container`);
  const url = URL.parse(baseUri);
  // A share on another machine would learn who we are.
  if (url?.protocol === "file:" && url.host === "") return new FolderStorage(join(fileURLToPath(url), containerId));
  if (url?.protocol === "https:" || url?.protocol === "http:")
    return new HttpStorage({ baseUri, containerId, getToken });
  throw refuse(`"${baseUri}" is no address of a store: expected one with "https:", or "file:" for a local folder`);
}
