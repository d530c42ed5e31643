/*
 * Turns drawings of `lucide-react` into the icon components of home through `createLineIcon`. The
 * exported names mostly tell the use rather than the drawing, so a drawing can be exchanged here
 * without touching the screens that show it.
 */
import {
  BookOpen,
  CircleAlert,
  CircleCheck,
  CircleQuestionMark,
  Cloud,
  CloudDownload,
  CloudOff,
  CloudUpload,
  ExternalLink,
  FolderPlus,
  RefreshCw,
  Users,
} from "lucide-react";
import { createLineIcon } from "#ui/kit/icons/createIcon.tsx";

export const SvgAlert = createLineIcon(CircleAlert);
export const SvgCloud = createLineIcon(Cloud);
export const SvgDownload = createLineIcon(CloudDownload);
export const SvgExternalLink = createLineIcon(ExternalLink);
export const SvgHelp = createLineIcon(CircleQuestionMark);
export const SvgHere = createLineIcon(CircleCheck);
export const SvgNewFolder = createLineIcon(FolderPlus);
export const SvgOffline = createLineIcon(CloudOff);
export const SvgRefresh = createLineIcon(RefreshCw);
export const SvgSamples = createLineIcon(BookOpen);
export const SvgSend = createLineIcon(CloudUpload);
export const SvgUsers = createLineIcon(Users);
