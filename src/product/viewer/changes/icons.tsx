import { CloudCheck, CloudDownload, CloudUpload, Pencil, Plus, Trash2 } from "lucide-react";
import { createLineIcon } from "#ui/kit/icons/createIcon.tsx";

export const SvgAdded = createLineIcon(Plus);
export const SvgAllSent = createLineIcon(CloudCheck);
export const SvgChanged = createLineIcon(Pencil);
export const SvgDeleted = createLineIcon(Trash2);
export const SvgGet = createLineIcon(CloudDownload);
export const SvgSend = createLineIcon(CloudUpload);
