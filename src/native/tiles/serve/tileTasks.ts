import type { SnapRequestProps, SnapResponseProps } from "#common/rpc/model/SnapRequestProps.ts";
import type { ElementGraphicsRequestProps } from "#common/tile/TileProps.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { UnsavedElements } from "#native/geometry/unsavedElements.ts";
import type { SharedWork } from "#native/tiles/bodies/LargeMesh.ts";
import type { StageShare } from "#native/tiles/bodies/MeshStage.ts";
import type { PieceSpan, StreamWork } from "#native/tiles/bodies/StreamWork.ts";
import type { PieceRecord } from "#native/tiles/build/PieceRecorder.ts";
import type { IdRange, ModelPart, TileModel } from "./readTileModel.ts";
import type { ElementGraphicsSource, TileSelection } from "./TileReader.ts";
import type { TileStoreProps } from "./tileCacheFolder.ts";

/** What a thread is asked to do with a model file. */
export type TileTaskRequest = { readonly store?: TileStoreProps } & (
  | { readonly kind: "open" }
  | {
      readonly kind: "model";
      readonly modelId: Id64String;
      /** As it was known before. */
      readonly known?: TileModel;
      /** The parts that the model was divided into before. */
      readonly parts?: readonly ModelPart[];
      /** Into how many parts it may be divided. */
      readonly maxParts: number;
    }
  | { readonly kind: "keepModel"; readonly model: TileModel }
  | { readonly kind: "modelPart"; readonly modelId: Id64String; readonly range: IdRange }
  | {
      readonly kind: "mesh";
      readonly elementId: Id64String;
      /** What is left to do, with what threads did of it. */
      readonly work?: StreamWork;
      readonly shares?: readonly StageShare[];
      /** Set when drafts of the meshes are enough at first. */
      readonly draft?: DraftRequest;
    }
  | { readonly kind: "meshSpan"; readonly elementId: Id64String; readonly work: StreamWork; readonly span: PieceSpan }
  | {
      readonly kind: "snap";
      readonly request: SnapRequestProps;
      readonly unsaved: UnsavedElements | undefined;
      readonly begunMeshes: BegunMeshes;
    }
  | { readonly kind: "outline"; readonly model: TileModel }
  | (ContentTask & { readonly kind: "content" })
  /** Like "content", but only chooses the elements if there are many. */
  | (ContentTask & { readonly kind: "beginContent" })
  | {
      readonly kind: "pieces";
      readonly model: TileModel;
      readonly treeId: string;
      readonly contentId: string;
      readonly selection: TileSelection;
      /** The index of the first element that no thread has taken, and how many threads have begun. */
      readonly progress: Int32Array;
      readonly drafts?: Int32Array;
    }
  | {
      readonly kind: "graphics";
      readonly source: ElementGraphicsSource;
      readonly request: ElementGraphicsRequestProps;
    }
);

/** Drafts of large meshes that a tile needs. */
export interface DraftRequest {
  /** That of the tile, in metres. */
  readonly tolerance: number;
  /** Becomes 1 when the drafts are there, and the thread begins the rest. Without it, the thread does nothing else. */
  readonly doneCell?: Int32Array;
}

/** Large meshes that are still being prepared, by their elements. */
export type BegunMeshes = ReadonlyMap<Id64String, StreamWork>;

export interface ContentTask {
  readonly model: TileModel;
  readonly treeId: string;
  readonly contentId: string;
  /** Set while drafts of large meshes are made that the tile shows: 1 when all are there. */
  readonly drafts?: Int32Array;
  readonly begunMeshes?: BegunMeshes;
  /** The elements that it shows, with what other threads have made of them. */
  readonly selection?: TileSelection;
  readonly records?: readonly PieceRecord[];
}

export interface TileTaskResults {
  readonly open: undefined;
  /** "current" when the known one is still right. `ranges` of ids when its parts have to be read first. */
  readonly model: TileModel | "current" | { readonly ranges: readonly IdRange[] };
  readonly keepModel: undefined;
  readonly modelPart: ModelPart;
  /** What is left to do; `undefined` when the meshes are stored. */
  readonly mesh: SharedWork | undefined;
  readonly meshSpan: StageShare;
  readonly snap: SnapResponseProps | undefined;
  /** "stale" as for the content of tiles. */
  readonly outline: Uint8Array<ArrayBuffer> | "stale";
  /** "stale" when the file has another state of the model by now; `undefined` when the tile was cancelled. */
  readonly content: GeneratedTile | UnpreparedTile | "stale" | undefined;
  /** A selection when its elements are worth several threads. */
  readonly beginContent: TileTaskResults["content"] | { readonly selection: TileSelection };
  /** `undefined` when there were none left. */
  readonly pieces: PieceRecord | undefined;
  readonly graphics: Uint8Array<ArrayBuffer> | undefined;
}

/** A tile that needs levels of detail of `ContentTask.begunMeshes` that aren't made yet. */
export interface UnpreparedTile {
  /** See `hasLevels`. */
  readonly missingTolerance: number;
}

export interface GeneratedTile {
  readonly content: Uint8Array<ArrayBuffer>;
  /** How long it took to make it. */
  readonly elapsedSeconds: number;
}
