/** The channel on which a sandbox takes the address of a module, the name of its function, and arguments. */
export const sandboxChannel = "sandbox";

export type SandboxAnswer =
  { readonly result: unknown } | { readonly error: { readonly message: string; readonly stack?: string } };
