/** A class whose instances represent Ento instances. */
// biome-ignore lint/suspicious/noExplicitAny: any arguments will do
export type TypedConstructor<T extends object = object> = new (...args: any[]) => T;

/** Which typed property represents which Ento property. */
export interface PropertyEntry {
  readonly typedPropertyName: string;
  readonly accessString: string;
}

/** How a class is written in one dialect of Ento JSON, such as "kyte". */
export class ApplicationEntry {
  readonly applicationKey: string;
  readonly propertiesByAccessString = new Map<string, PropertyEntry>();

  constructor(applicationKey: string) {
    this.applicationKey = applicationKey;
  }

  getPropertyByAccessString(accessString: string): PropertyEntry | undefined {
    return this.propertiesByAccessString.get(accessString);
  }

  addProperty(typedPropertyName: string, accessString: string): PropertyEntry {
    const known = this.getPropertyByAccessString(accessString);
    if (known) {
      const message = `The Ento property "${accessString}" is mapped to "${known.typedPropertyName}" already`;
      throw new Error(message);
    }
    const entry = { typedPropertyName, accessString };
    this.propertiesByAccessString.set(accessString, entry);
    return entry;
  }
}

export class ClassEntry {
  readonly typedConstructor: TypedConstructor;
  readonly applicationsByKey = new Map<string, ApplicationEntry>();

  constructor(typedConstructor: TypedConstructor) {
    this.typedConstructor = typedConstructor;
  }

  /** The entries of the base classes, from the nearest one outwards. */
  get baseClassEntries(): ClassEntry[] {
    const entries: ClassEntry[] = [];
    EntoJsonTypeMap.gatherBaseClassEntries(entries, this);
    return entries;
  }

  getApplicationByKey(applicationKey: string): ApplicationEntry | undefined {
    return this.applicationsByKey.get(applicationKey);
  }

  addApplication(applicationKey: string): ApplicationEntry {
    if (this.applicationsByKey.has(applicationKey))
      throw new Error("Internal error: Cannot add the same application twice");
    const entry = new ApplicationEntry(applicationKey);
    this.applicationsByKey.set(applicationKey, entry);
    return entry;
  }
}

const classes = new Map<TypedConstructor, ClassEntry>();

/** Knows how typed classes are written as Ento JSON. There is one for the whole process. */
export const EntoJsonTypeMap = {
  getClassByType(typedConstructor: TypedConstructor): ClassEntry | undefined {
    return classes.get(typedConstructor);
  },

  /** Says which Ento property a property of a class represents. */
  addProperty(
    typedPropertyName: string,
    typedConstructor: TypedConstructor,
    applicationKey: string,
    accessString: string,
  ): PropertyEntry {
    const classEntry = classes.get(typedConstructor) ?? new ClassEntry(typedConstructor);
    classes.set(typedConstructor, classEntry);
    const application = classEntry.getApplicationByKey(applicationKey) ?? classEntry.addApplication(applicationKey);
    return application.addProperty(typedPropertyName, accessString);
  },

  /** Appends the entries of the base classes, up to the first one without an entry. */
  gatherBaseClassEntries(list: ClassEntry[], { typedConstructor }: ClassEntry): void {
    const base = classes.get(Object.getPrototypeOf(typedConstructor));
    if (!base) return;
    list.push(base);
    EntoJsonTypeMap.gatherBaseClassEntries(list, base);
  },

  /** Reads a text such as "direction:forward,schemaName:Roads". */
  getRelationshipDesciptors(descriptor: string): ReadonlyMap<string, string> {
    return new Map(
      descriptor.split(",").map((piece) => {
        const parts = piece.split(":");
        if (parts.length === 2) return [parts[0], parts[1]];
        const rule = "Relationship descriptors have to be suplied as 'accessor:value' pairs.";
        throw new Error(`Invalid relationship descriptor provided: ${piece}. ${rule}`);
      }),
    );
  },

  /** Returns an instance as Ento JSON, with what its base classes map. Without a value, a property is left out. */
  toJson(applicationKey: string, typedInstance: object): Readonly<Record<string, unknown>> {
    const entry = classes.get(typedInstance.constructor as TypedConstructor);
    if (!entry) throw new Error(`The class "${typedInstance.constructor.name}" maps no properties`);
    const json: Record<string, unknown> = {};
    for (const { applicationsByKey } of [...entry.baseClassEntries.reverse(), entry])
      for (const { accessString, typedPropertyName } of applicationsByKey
        .get(applicationKey)
        ?.propertiesByAccessString.values() ?? []) {
        const value = Object(typedInstance)[typedPropertyName];
        if (value !== undefined) json[accessString] = value;
      }
    return json;
  },
} as const;
