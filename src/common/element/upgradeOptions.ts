/** What the opening of a model file may do to an older profile: the file's own tables. */
export const ProfileOptions = { None: 0, Upgrade: 1 } as const;
export type ProfileOptions = (typeof ProfileOptions)[keyof typeof ProfileOptions];

/** What the opening of a model file may do to older domain schemas. */
export const DomainOptions = { None: 0, Upgrade: 1 } as const;
export type DomainOptions = (typeof DomainOptions)[keyof typeof DomainOptions];

export interface UpgradeOptions {
  readonly profile?: ProfileOptions;
  readonly domain?: DomainOptions;
  /** Whether the caller holds the schema lock, which upgrading a shared model needs. */
  readonly schemaLockHeld?: boolean;
}
