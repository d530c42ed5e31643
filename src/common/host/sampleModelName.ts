/** A small building that comes with the host: pages open it as a snapshot of this name. */
export const sampleModelName = "Sample building.qvf";
