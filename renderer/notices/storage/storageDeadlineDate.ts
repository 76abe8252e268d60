import { localDate } from '../../../common/localTime';

const day = 86_400_000;

/** The date that many days from now; today when they are over. */
export const storageDeadlineDate = (days: number): string => localDate(Date.now() + Math.max(days, 0) * day);
