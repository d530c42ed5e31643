import { copyFileSync } from "node:fs";
import { LogCategory } from "#common/host/LogCategory.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";
import { FileHandlerError } from "./FileHandlerError.ts";
import { FileHandlerIO } from "./FileHandlerIO.ts";

export interface FileEncryption {
  encrypt(text: string): string;
  decrypt(text: string): string;
}

export interface FileHandlerOptions<T> {
  readonly path: string;
  /** Turns the stored text into data and back. Without it the data is the text. */
  readonly transform?: { read?(text: string): T; write?(data: T): string };
  readonly encryption?: FileEncryption;
  /** Tried in this order when the transform can't read the text; each gives the data or throws. */
  readonly recover?: readonly ((text: string) => T)[];
}

export interface FileReadOptions {
  /** Whether recovered data replaces the damaged file, which is then kept as a backup; true unless given. */
  readonly writeOnRecover?: boolean;
}

/** One file that is read and written as a whole. Every failure is a `FileHandlerError`. */
export class FileHandler<T = string> {
  readonly path: string;
  private readonly options: FileHandlerOptions<T>;

  constructor(options: FileHandlerOptions<T>) {
    this.path = options.path;
    this.options = options;
  }

  async read({ writeOnRecover = true }: FileReadOptions = {}): Promise<T> {
    const { data, isRecovered } = this.decode(await FileHandlerIO.readFile(this.path));
    if (isRecovered && writeOnRecover) {
      try {
        this.backupSync();
        await this.write(data);
      } catch (error) {
        // The data itself is fine: the next read repairs it again.
        this.logWarning("Failed to write a repaired file", error);
      }
    }
    return data;
  }

  readSync({ writeOnRecover = true }: FileReadOptions = {}): T {
    const { data, isRecovered } = this.decode(FileHandlerIO.readFileSync(this.path));
    if (isRecovered && writeOnRecover) {
      try {
        this.backupSync();
        this.writeSync(data);
      } catch (error) {
        // The data itself is fine: the next read repairs it again.
        this.logWarning("Failed to write a repaired file", error);
      }
    }
    return data;
  }

  async write(data: T): Promise<void> {
    await FileHandlerIO.writeFile(this.path, this.encode(data));
  }

  writeSync(data: T): void {
    FileHandlerIO.writeFileSync(this.path, this.encode(data));
  }

  /** Copies the file as it is to its own name with ".bak" after it, and returns that path. */
  backupSync(): string {
    const backupPath = `${this.path}.bak`;
    try {
      copyFileSync(this.path, backupPath);
    } catch (cause) {
      throw new FileHandlerError("file-access-error", { path: backupPath, cause });
    }
    return backupPath;
  }

  deleteSync(): void {
    FileHandlerIO.deleteFileSync(this.path);
  }

  private decode(stored: string): { data: T; isRecovered: boolean } {
    const { encryption, transform, recover = [] } = this.options;
    const path = this.path;
    let text = stored;
    try {
      if (encryption) text = encryption.decrypt(stored);
    } catch (cause) {
      throw new FileHandlerError("file-encryption-error", { path, cause });
    }
    // Without a transform the type parameter is the text itself.
    if (!transform?.read) return { data: text as T, isRecovered: false };
    try {
      return { data: transform.read(text), isRecovered: false };
    } catch (cause) {
      // A syntax error quotes the text, which must not leak when the file is encrypted.
      const tellable = encryption ? undefined : cause;
      for (const attempt of recover) {
        try {
          const data = attempt(text);
          this.logWarning("Repaired the contents of a damaged file", tellable);
          return { data, isRecovered: true };
        } catch {
          // The next one may know better.
        }
      }
      const kind = recover.length > 0 ? "file-recover-error" : "file-transform-error";
      throw new FileHandlerError(kind, { path, cause: tellable });
    }
  }

  private encode(data: T): string {
    const { encryption, transform } = this.options;
    const path = this.path;
    let text: string;
    if (transform?.write) {
      try {
        text = transform.write(data);
      } catch (cause) {
        throw new FileHandlerError("file-transform-error", { path, cause });
      }
    } else if (typeof data === "string") {
      text = data;
    } else {
      throw new FileHandlerError("file-invalid-data-error", { path, received: typeof data });
    }
    try {
      return encryption ? encryption.encrypt(text) : text;
    } catch (cause) {
      throw new FileHandlerError("file-encryption-error", { path, cause });
    }
  }

  private logWarning(message: string, error: unknown): void {
    const details = { path: this.path, error: CorvaneError.getErrorMessage(error) };
    Logger.logWarning(LogCategory.Root, message, details);
  }
}
