import { VarnixError } from "#common/VarnixError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import type { NativeQvfDb } from "#native/VarnixNative.ts";
import { EntityMetaData } from "./EntityMetaData.ts";
import type { ConcreteEntityType } from "./EntityReferences.ts";

/** The classes without a base from which all that entities refer to derives. */
const rootTypes: Readonly<Record<string, ConcreteEntityType>> = {
  "fundocore:element": "element",
  "fundocore:model": "model",
  "fundocore:elementaspect": "aspect",
  "fundocore:codespec": "codeSpec",
  "fundocore:elementreferstoelements": "relationship",
  "fundocore:elementdriveselement": "relationship",
};

/** What is known so far of the classes of one model file. */
export class ClassMetaDataRegistry {
  private readonly nativeDb: NativeQvfDb;
  private readonly classes = new Map<string, EntityMetaData>();

  constructor(nativeDb: NativeQvfDb) {
    this.nativeDb = nativeDb;
  }

  /** Finds a class by its full name in any case. Returns `undefined` when it wasn't loaded yet. */
  find(classFullName: string): EntityMetaData | undefined {
    return this.classes.get(keyOf(classFullName));
  }

  /** Loads a class with all of its bases. Throws when the file has no such class. */
  load(classFullName: string): EntityMetaData {
    const known = this.find(classFullName);
    if (known) return known;
    const props = this.nativeDb.getClassMetadata(classFullName);
    if (!props) throw new VarnixError(VarnixStatus.NotFound, `There is no class ${classFullName}`);
    for (const base of props.baseClasses) this.load(base);
    const metaData = new EntityMetaData(props, (targetClass) => this.typeOf(targetClass));
    this.classes.set(keyOf(classFullName), metaData);
    return metaData;
  }

  private typeOf(classFullName: string): ConcreteEntityType | undefined {
    for (let name: string | undefined = classFullName; name !== undefined; ) {
      const type = rootTypes[keyOf(name)];
      if (type) return type;
      name = this.nativeDb.getClassMetadata(name)?.baseClasses[0];
    }
    return undefined;
  }
}

function keyOf(classFullName: string): string {
  return classFullName.replace(".", ":").toLowerCase();
}
