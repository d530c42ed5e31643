/*
 * Calls `asyncLumaroMain` once on loading, without waiting for its promise.
 */
import { asyncLumaroMain } from "#root/start/asyncLumaroMain.ts";

void asyncLumaroMain();
