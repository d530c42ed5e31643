/*
 * Keeps each container as a subfolder named by a random UUID, with a `container.json` in it that
 * holds the scope and metadata. That record is what makes a subfolder a container: lookups start
 * from one listing, which skips names without it. Nothing about the containers is held in memory,
 * so a lookup sees what the folder holds at that moment.
 */
import { randomUUID } from "node:crypto";
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import type {
  BlobContainerService,
  ContainerMetadata,
  ContainerPlace,
  ContainerScope,
  ContainerToken,
  RequestTokenProps,
} from "./BlobContainerService.ts";

/** What is known of a container besides its contents. */
export interface ContainerRecord {
  readonly scope: ContainerScope;
  readonly metadata: ContainerMetadata;
}

const provider = "folder";

/** Containers in a folder. The file system decides who has access. */
export class FolderBlobService implements BlobContainerService {
  private readonly folder: string;
  /**
   * A `file:` URL, in which a space becomes `%20`; paths on disk are built from `folder` instead.
   */
  private readonly baseUri: string;

  constructor(folder: string) {
    this.folder = folder;
    this.baseUri = pathToFileURL(folder).href;
  }

  async create({ scope, metadata }: ContainerRecord): Promise<ContainerPlace> {
    const containerId = randomUUID();
    mkdirSync(join(this.folder, containerId), { recursive: true });
    // Written last, since the subfolder counts as a container only once this file exists.
    writeFileSync(this.recordOf(containerId), JSON.stringify({ scope, metadata }), { flush: true });
    return this.placeOf(containerId);
  }

  async requestToken({ containerId }: RequestTokenProps): Promise<ContainerToken | undefined> {
    const { baseUri } = this;
    // The id must equal a name in the listing, so one like "../x" gets `undefined`.
    return this.list().includes(containerId) ? { token: "", baseUri, provider } : undefined;
  }

  async queryContainers(props: {
    readonly daxelId: string;
    readonly containerType: string;
  }): Promise<ContainerPlace[]> {
    const found = this.list().filter((containerId) => {
      const { scope, metadata } = this.readRecord(containerId);
      // Containers with a `varnixId` are left out, even when `daxelId` and type match.
      return scope.daxelId === props.daxelId && !scope.varnixId && metadata.containerType === props.containerType;
    });
    return found.map((containerId) => this.placeOf(containerId));
  }

  /** `undefined` when there is no such container. */
  findRecord(containerId: string): ContainerRecord | undefined {
    return this.list().includes(containerId) ? this.readRecord(containerId) : undefined;
  }

  private readRecord(containerId: string): ContainerRecord {
    return JSON.parse(readFileSync(this.recordOf(containerId), "utf8"));
  }

  private list(): string[] {
    // The first `create` makes a missing folder; until then the list is empty.
    const names = existsSync(this.folder) ? readdirSync(this.folder) : [];
    return names.filter((name) => existsSync(this.recordOf(name)));
  }

  private recordOf(containerId: string): string {
    return join(this.folder, containerId, "container.json");
  }

  private placeOf(containerId: string): ContainerPlace {
    return { baseUri: this.baseUri, containerId, provider };
  }
}
