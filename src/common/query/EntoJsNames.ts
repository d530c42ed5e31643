const systemNames: Readonly<Record<string, string>> = {
  EntoInstanceId: "id",
  EntoClassId: "className",
  SourceEntoInstanceId: "sourceId",
  TargetEntoInstanceId: "targetId",
  RelEntoClassId: "relClassName",
};

/** What Ento properties are called in records. */
export const EntoJsNames = {
  /** "UserLabel" becomes "userLabel", "Parent.Id" becomes "parent.id", and "EntoInstanceId" becomes "id". */
  toJsName: (name: string): string =>
    name
      .split(".")
      .map((part) =>
        Object.hasOwn(systemNames, part) ? systemNames[part] : part.charAt(0).toLowerCase() + part.slice(1),
      )
      .join("."),
} as const;
