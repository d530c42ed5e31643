import { ErrorFamily } from "./ErrorFamily.ts";

type ChannelControlErrorKey = "not-allowed" | "may-not-nest" | "root-exists" | "channel-upgrade-failed";

/** Refusals of writes because of the channel that they are in. Each names it as `channelKey`. */
export const ChannelControlError: ErrorFamily<ChannelControlErrorKey> = new ErrorFamily("daxel-ChannelControl");
