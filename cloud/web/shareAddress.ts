import type { Cloud } from '../Cloud';
import type { Share } from '../store/ShareTable';

/** Below 80 letters, or a phone can't read the address from a small QR picture. */
export const shareAddress = ({ key }: Share, { config }: Cloud) => `${config.siteAddress}/s/${key}`;
