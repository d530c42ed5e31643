let isOnline = true;

/** Whether this process reaches the services of the cloud, as far as anybody has said. */
export function getOnlineStatus(): boolean {
  return isOnline;
}

export function setOnlineStatus(online: boolean): void {
  isOnline = online;
}
