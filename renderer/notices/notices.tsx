import { unbuiltDialog } from '../foundation/unbuilt';

// The places of the account's notices in the main window. None is shown yet.

/** Says that the account's data was cleared. */
export const AccountResetNotice = () => null;

/** Says that the storage is full or frozen; a new positive trigger shows it again. */
export const SpaceNoticeDispatcher = unbuiltDialog<{ forceShowTrigger: number }>();

/** Shows the current activity. */
export const NotionPopupDispatcher = () => null;

export const AdPopupDispatcher = () => null;
