/** Watches the page's failures and speed. Nothing is watched yet. */
export function initPageMonitor(_about: { appVersion: string; isDev: boolean }): void {}

/** Whose page it is; empty for nobody's. */
export function setPageMonitorUid(_uid: string): void {}
