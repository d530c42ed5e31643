/*
 * Opens a model file read-only and wraps the native handle in a database object, with one event
 * raised before the file is touched and another once the object is ready.
 */
import { OpenMode } from "#core/OpenMode.ts";
import { QoEvent } from "#core/QoEvent.ts";
import { closeOnFailure, type OpenDbOptions, openQvfDb } from "./openQvfDb.ts";
import { VarnixDb } from "./VarnixDb.ts";

/** A model at one point of its history, for reading. */
export class SnapshotDb extends VarnixDb {
  static readonly onOpen = new QoEvent<(path: string, options: OpenDbOptions) => void>();
  static readonly onOpened = new QoEvent<(db: SnapshotDb) => void>();

  static openFile(path: string, options: OpenDbOptions = {}): SnapshotDb {
    SnapshotDb.onOpen.raiseEvent(path, options);
    const nativeDb = openQvfDb(path, OpenMode.Readonly, options);
    const db = closeOnFailure(nativeDb, () => {
      // Id and changeset together tell apart two points in the history of one model.
      const key = options.key ?? `${nativeDb.getVarnixId()}:${nativeDb.getCurrentChangeset().id}`;
      return new SnapshotDb({ nativeDb, key });
    });
    SnapshotDb.onOpened.raiseEvent(db);
    return db;
  }
}
