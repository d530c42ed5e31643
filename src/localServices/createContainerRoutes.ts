/*
 * Serves shared containers in two sets of routes over one folder. The first set is for signed-in
 * people: it creates and lists containers, and gives out tokens after checking rights in the
 * container's project. The second is public and knows no users: it reads and writes the objects of
 * a container for whoever brings such a token as the query. Both sets must be given the same
 * folder and the same `SignedAddresses`, or tokens from the one open nothing in the other.
 */
import { join } from "node:path";
import type {
  ContainerMetadata,
  ContainerPlace,
  ContainerScope,
} from "#backend/workspace/cloud/BlobContainerService.ts";
import { type ContainerRecord, FolderBlobService } from "#backend/workspace/cloud/FolderBlobService.ts";
import { localStoreAddress } from "#backend/workspace/cloud/HttpBlobService.ts";
import { isRecord } from "#core/json/isRecord.ts";
import { FolderStorage } from "#native/cloud/FolderStorage.ts";
import { type Call, type PublicCall, type Routes, readJson, ServiceError } from "./createRequestListener.ts";
import type { Right, Rights } from "./Rights.ts";
import type { SignedAddresses } from "./SignedAddresses.ts";

const provider = "local";
/**
 * 67,108,864 bytes. It holds for records as well as blocks, since both are read by `readBytes`.
 */
const maxBlock = 2 ** 26;

/** Databases that the people of a project share, such as its settings and saved views. */
export function createContainerRoutes(folder: string, rights: Rights, signed: SignedAddresses): Routes {
  // `createBlobRoutes` looks for containers in the same subfolder.
  const containers = new FolderBlobService(join(folder, "containers"));
  // The kind of container decides which right is asked for: writing to one of type "settings"
  // takes `settings_write`, to one of another type `varnixs_write`.
  const expect = ({ user }: Call, { scope, metadata }: ContainerRecord, access: "read" | "write") => {
    const subject = metadata.containerType === "settings" ? "settings" : "varnixs";
    rights.expect(user, scope.daxelId, `${subject}_${access}` satisfies Right);
  };
  const toPlace = ({ containerId }: ContainerPlace) => ({ baseUri: localStoreAddress, containerId, provider });
  return {
    async "POST /containers"(call) {
      const { scope, metadata } = await readJson(call.request);
      if (!isRecord(scope) || typeof scope.daxelId !== "string" || !isRecord(metadata))
        throw new ServiceError(422, "InvalidContainer", "A container needs a scope with a project, and metadata");
      // Creating takes this right for whatever type of container, also where its later use falls
      // under `varnixs_write`.
      rights.expect(call.user, scope.daxelId, "settings_write");
      const record = { scope: scope as unknown as ContainerScope, metadata: metadata as unknown as ContainerMetadata };
      call.response.statusCode = 201;
      return toPlace(await containers.create(record));
    },
    async "GET /containers"(call) {
      const daxelId = call.query.get("daxelId") ?? "";
      rights.expect(call.user, daxelId, "settings_read");
      const found = await containers.queryContainers({ daxelId, containerType: call.query.get("containerType") ?? "" });
      return { containers: found.map(toPlace) };
    },
    async "POST /containers/{id}/token"(call) {
      const { id } = call.params;
      // The record comes first, because it names the project and type on which the rights depend.
      const record = containers.findRecord(id);
      if (!record) throw new ServiceError(404, "ContainerNotFound", "There is no such container");
      const { accessLevel } = await readJson(call.request);
      // Anything but "write", also a missing level, asks for reading only.
      const isWriting = accessLevel === "write";
      expect(call, record, isWriting ? "write" : "read");
      // The signature covers the container and not a single object, so one token serves for its
      // records and blocks. The path must be spelled as `createBlobRoutes` spells it when
      // verifying.
      return { token: signed.sign(`/blobs/${id}`, isWriting ? "rw" : "r"), baseUri: localStoreAddress, provider };
    },
  };
}

/** The objects in containers. Their addresses are signed. */
export function createBlobRoutes(folder: string, signed: SignedAddresses): Routes<PublicCall> {
  // The signature is checked before the id becomes part of a path, and it covers that id.
  const open = ({ query, params: { id } }: PublicCall, permission: "r" | "w") => {
    signed.verify(`/blobs/${id}`, permission, query);
    return new FolderStorage(join(folder, "containers", id));
  };
  const notFound = () => new ServiceError(404, "BlobNotFound", "There is no such object");
  return {
    async "GET /blobs/{id}/{record}.json"(call) {
      const record = await open(call, "r").readRecord(checkName(call.params.record));
      if (!record) throw notFound();
      // The state goes out as an ETag, for the client to send back in `if-match` when it writes.
      call.response.writeHead(200, { etag: `"${record.state}"` }).end(record.text);
    },
    async "PUT /blobs/{id}/{record}.json"(call) {
      const storage = open(call, "w");
      const name = checkName(call.params.record);
      const text = (await readBytes(call)).toString();
      // HTTP puts the tag in quotes: `"abc"` is compared as `abc`. Without the header there is no
      // known state to pass on.
      const known = call.request.headers["if-match"]?.replaceAll('"', "");
      const written = await storage.writeRecord(name, text, known);
      if (!written) throw new ServiceError(412, "ConditionNotMet", "Somebody else has changed the object");
      call.response.writeHead(201, { etag: `"${written.state}"` }).end();
    },
    async "GET /blobs/{id}/blocks/{hash}"(call) {
      const bytes = await open(call, "r").readBlock(checkName(call.params.hash));
      if (!bytes) throw notFound();
      call.response.writeHead(200, { "content-type": "application/octet-stream" }).end(bytes);
    },
    async "PUT /blobs/{id}/blocks/{hash}"(call) {
      // Comes before the body is read, so a request without access costs no memory for its bytes.
      const storage = open(call, "w");
      await storage.writeBlock(checkName(call.params.hash), await readBytes(call));
      call.response.statusCode = 201;
    },
    async "DELETE /blobs/{id}/blocks/{hash}"(call) {
      await open(call, "w").removeBlock(checkName(call.params.hash));
    },
  };
}

/** Names of objects become names of files. */
function checkName(name: string): string {
  // Letters, digits and underscores only: `../x` has dots and a slash, and is answered as an
  // object that doesn't exist.
  if (/^\w{1,128}$/.test(name)) return name;
  throw new ServiceError(404, "BlobNotFound", "There is no such object");
}

async function readBytes({ request }: PublicCall): Promise<Buffer> {
  const pieces: Buffer[] = [];
  let size = 0;
  for await (const piece of request as AsyncIterable<Buffer>) {
    size += piece.length;
    // Counted piece by piece, whatever length the request claims, and before the piece is kept.
    // Exactly `maxBlock` bytes still pass.
    if (size > maxBlock) throw new ServiceError(413, "TooLarge", `More than ${maxBlock} bytes`);
    pieces.push(piece);
  }
  return Buffer.concat(pieces);
}
