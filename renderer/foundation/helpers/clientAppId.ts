import { clientAppId } from '../../../common/clientAppId';

export const getClientAppId = (): number => clientAppId(/macintosh|mac os/i.test(navigator.userAgent));
