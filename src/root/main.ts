import { asyncLumaroMain } from "#root/start/asyncLumaroMain.ts";

await asyncLumaroMain();
