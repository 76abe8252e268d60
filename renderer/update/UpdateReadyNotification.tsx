/** Offers the restart into an update. No update can get ready yet. */
export const UpdateReadyNotification = () => null;
