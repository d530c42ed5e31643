import { DaxelError } from "#core/errors/DaxelError.ts";

export type ChannelControlErrorKey = "not-allowed" | "may-not-nest" | "root-exists";

const scope = "daxel-ChannelControl";

/** Refusals of writes because of the channel that they are in. */
export const ChannelControlError = {
  throwError(key: ChannelControlErrorKey, message: string, channelKey: string): never {
    throw new DaxelError({ daxelErrorId: { scope, key }, message, metadata: { channelKey } });
  },

  isError: (error: unknown, key?: ChannelControlErrorKey): boolean => DaxelError.isError(error, scope, key),
} as const;
