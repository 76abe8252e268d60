import { localDate, localTime } from '../../../../common/localTime';
import { translate } from '../../../foundation/i18n/i18n';

const kilo = 1024;
const mega = kilo * 1024;
const giga = mega * 1024;

/** "-" for 0, which stands for a size that isn't known. */
export function formatTransferSize(bytes: number): string {
  if (!(bytes > 0)) return '-';
  if (bytes >= giga) return `${(bytes / giga).toFixed(1)} GB`;
  if (bytes >= mega) return `${(bytes / mega).toFixed(1)} MB`;
  if (bytes >= kilo) return `${Math.round(bytes / kilo)} KB`;
  return `${bytes} B`;
}

export function formatTransferSpeed(bytesPerSec: number): string {
  if (!(bytesPerSec >= kilo)) return `${Math.ceil(bytesPerSec) || 0} B/s`;
  if (bytesPerSec >= mega) return `${(bytesPerSec / mega).toFixed(1)}M/s`;
  return `${Math.round(bytesPerSec / kilo)}KB/s`;
}

export function formatTransferEta(seconds: number | undefined): string {
  if (!seconds || seconds <= 0) return '';
  const minutes = Math.floor(seconds / 60);
  const secs = seconds % 60;
  if (minutes >= 60) {
    const hours = Math.floor(minutes / 60);
    const mins = minutes % 60;
    return mins
      ? translate('约{{hours}}小时{{minutes}}分', { hours, minutes: mins })
      : translate('约{{hours}}小时', { hours });
  }
  if (!minutes) return translate('约{{seconds}}秒', { seconds: secs });
  return secs
    ? translate('约{{minutes}}分{{seconds}}秒', { minutes, seconds: secs })
    : translate('约{{minutes}}分钟', { minutes });
}

/** A moment on this machine's clock, as YYYY-MM-DD hh:mm. */
export function formatTransferTime(ms: number | undefined): string {
  if (!ms || ms <= 0) return '-';
  return `${localDate(ms)} ${localTime(ms).slice(0, 5)}`;
}
