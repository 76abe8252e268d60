import { randomUUID } from 'node:crypto';
import { clientAppId } from '../../common/clientAppId';
import { makeAnswer, makeFailure, readRequest } from '../../common/wire/envelope';
import { harbelActClient } from '../../common/wire/harbelActClient';
import { harbelClipBoard } from '../../common/wire/harbelClipBoard';
import { harbelCloudConfig } from '../../common/wire/harbelCloudConfig';
import { harbelCollectorClient } from '../../common/wire/harbelCollectorClient';
import { harbelFileInboxClient } from '../../common/wire/harbelFileInboxClient';
import { harbelFileLibClient } from '../../common/wire/harbelFileLibClient';
import { harbelFileOperation } from '../../common/wire/harbelFileOperation';
import { harbelFileSearch } from '../../common/wire/harbelFileSearch';
import { harbelNote } from '../../common/wire/harbelNote';
import { harbelOdOfflineDownloadClient } from '../../common/wire/harbelOdOfflineDownloadClient';
import { harbelOrdisk } from '../../common/wire/harbelOrdisk';
import { harbelOrdiskClient } from '../../common/wire/harbelOrdiskClient';
import { harbelPwd } from '../../common/wire/harbelPwd';
import { harbelRecentFeedClient } from '../../common/wire/harbelRecentFeedClient';
import { harbelSafeBox } from '../../common/wire/harbelSafeBox';
import { harbelShare } from '../../common/wire/harbelShare';
import { harbelShareDir } from '../../common/wire/harbelShareDir';
import type { Cloud } from '../Cloud';
import type { CloudRequest } from '../CloudRequest';
import { Refusal } from '../refusal';
import { type Answer, json, type Route } from '../route';
import { sessionOf, signedIn } from '../signedIn';
import { actClientRows } from './harbelActClient';
import { clipBoardRows } from './harbelClipBoard';
import { cloudConfigRows } from './harbelCloudConfig';
import { collectorRows } from './harbelCollectorClient';
import { inboxRows } from './harbelFileInboxClient';
import { fileLibRows } from './harbelFileLibClient';
import { fileOperationRows } from './harbelFileOperation';
import { fileSearchRows } from './harbelFileSearch';
import { noteRows } from './harbelNote';
import { offlineRows } from './harbelOdOfflineDownloadClient';
import { ordiskRows } from './harbelOrdisk';
import { ordiskClientRows } from './harbelOrdiskClient';
import { pwdRows } from './harbelPwd';
import { recentFeedRows } from './harbelRecentFeedClient';
import { safeBoxRows } from './harbelSafeBox';
import { shareRows } from './harbelShare';
import { shareDirRows } from './harbelShareDir';
import { rowsOf } from './row';

const rows = new Map([
  ...rowsOf(harbelOrdiskClient, ordiskClientRows),
  ...rowsOf(harbelOrdisk, ordiskRows),
  ...rowsOf(harbelFileLibClient, fileLibRows),
  ...rowsOf(harbelCollectorClient, collectorRows),
  ...rowsOf(harbelFileOperation, fileOperationRows),
  ...rowsOf(harbelFileSearch, fileSearchRows),
  ...rowsOf(harbelCloudConfig, cloudConfigRows),
  ...rowsOf(harbelPwd, pwdRows),
  ...rowsOf(harbelSafeBox, safeBoxRows),
  ...rowsOf(harbelClipBoard, clipBoardRows),
  ...rowsOf(harbelShare, shareRows),
  ...rowsOf(harbelFileInboxClient, inboxRows),
  ...rowsOf(harbelShareDir, shareDirRows),
  ...rowsOf(harbelRecentFeedClient, recentFeedRows),
  ...rowsOf(harbelNote, noteRows),
  ...rowsOf(harbelActClient, actClientRows),
  ...rowsOf(harbelOdOfflineDownloadClient, offlineRows),
]);

const base = '/webapp/json/';

export const commandRoute = (cloud: Cloud, host: string): Route => ({
  host,
  method: 'POST',
  path: `${base}*`,
  async run(request) {
    const trace = { 'x-trace-id': randomUUID() };
    try {
      return { ...json(await answer(cloud, request), trace), code: 0 };
    } catch (error) {
      const refusal = error instanceof Refusal ? error : new Refusal(1000);
      if (refusal !== error) console.error(`${request.path} failed:`, error);
      const failure: Answer = {
        ...json(makeFailure(refusal.code, refusal.message), trace),
        code: refusal.code,
      };
      return refusal.code === 190042 ? { ...failure, unknown: true } : failure;
    }
  },
});

/** The order of the checks is the service's: a caller learns of the first that fails. */
async function answer(cloud: Cloud, request: CloudRequest): Promise<object> {
  const called = request.after(base);
  const row = rows.get(called);
  if (!row) throw new Refusal(190042);

  const name = called.slice(called.indexOf('/') + 1);
  const envelope = readRequest(name, await request.json());
  if (envelope?.header.cmd !== row.cmd) throw new Refusal(199004);
  request.env.env_id = envelope.header.env_id;

  const account = signedIn(request, cloud);
  if (!account) throw new Refusal(190011);
  if (!cloud.control.limits.admits(account.uid, name)) throw new Refusal(190054);

  const source = envelope.header.appid === clientAppId(true) ? 'mac' : 'pc';
  return makeAnswer(name, await row.run(account, envelope.data, cloud, source, sessionOf(request)));
}
