// Lets scripts on a server import what the backend parts of apps import. It is loaded before them:
// `node --import …/dist/host/backend/register.js script.js`.
import { offerToApps } from "./apps/offerToApps.ts";

offerToApps(import.meta.url);
