import { createCipheriv, createDecipheriv, randomBytes, randomUUID } from "node:crypto";
import { chmodSync, linkSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";

const keyLength = 32;
const ivLength = 12;
const tagLength = 16;

/** Encrypts secrets of the current user. Only that user may read the key file. */
export class SafeStorage {
  private readonly keyFile: string;
  private key: Buffer | undefined;

  /** The file is made when it's first needed. */
  constructor(keyFile: string) {
    this.keyFile = keyFile;
  }

  /** Uses a key that ends with this process and leaves the file alone. */
  useMemoryKey(): void {
    this.key = randomBytes(keyLength);
  }

  encryptString(text: string): Buffer {
    const iv = randomBytes(ivLength);
    const cipher = createCipheriv("aes-256-gcm", this.loadKey(), iv, { authTagLength: tagLength });
    const encrypted = [cipher.update(text, "utf8"), cipher.final()];
    return Buffer.concat([iv, cipher.getAuthTag(), ...encrypted]);
  }

  /** Throws when the bytes were changed or encrypted with another key. */
  decryptString(bytes: Uint8Array): string {
    if (bytes.length < ivLength + tagLength) throw new Error("Not encrypted by this storage: too short");
    const iv = bytes.subarray(0, ivLength);
    const decipher = createDecipheriv("aes-256-gcm", this.loadKey(), iv, { authTagLength: tagLength });
    decipher.setAuthTag(bytes.subarray(ivLength, ivLength + tagLength));
    return decipher.update(bytes.subarray(ivLength + tagLength), undefined, "utf8") + decipher.final("utf8");
  }

  private loadKey(): Buffer {
    this.key ??= this.readKey() ?? this.createKey();
    return this.key;
  }

  private readKey(): Buffer | undefined {
    let key: Buffer;
    try {
      key = readFileSync(this.keyFile);
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === "ENOENT") return undefined;
      throw error;
    }
    if (key.length !== keyLength)
      throw new Error(`Damaged key file ${this.keyFile}: ${key.length} bytes instead of ${keyLength}`);
    // A copied or restored file may have come with wider rights.
    chmodSync(this.keyFile, 0o600);
    return key;
  }

  private createKey(): Buffer {
    mkdirSync(dirname(this.keyFile), { recursive: true, mode: 0o700 });
    const temporary = `${this.keyFile}.${randomUUID()}.tmp`;
    writeFileSync(temporary, randomBytes(keyLength), { mode: 0o600, flag: "wx" });
    try {
      // If several processes start at once, one makes the file and all read it.
      linkSync(temporary, this.keyFile);
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== "EEXIST") throw error;
    } finally {
      rmSync(temporary, { force: true });
    }
    const key = this.readKey();
    if (!key) throw new Error(`The key file ${this.keyFile} vanished while it was made`);
    return key;
  }
}
