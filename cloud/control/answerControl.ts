import { type Fields, isRecord } from '../../common/isRecord';
import type { ActNotion } from '../../common/wire/harbelActClient';
import { userInfoOf } from '../accounts/userInfo';
import type { Cloud } from '../Cloud';
import type { CloudRequest } from '../CloudRequest';
import { isCount } from '../isCount';
import { isFromThisMachine } from '../isFromThisMachine';
import { type Answer, json, refuse } from '../route';
import { makeSharePass } from '../sharePass';
import type { Account, AccountInfo } from '../store/AccountTable';
import type { DriveNode } from '../store/NodeTable';
import { md5Of } from '../store/secrets';
import { fillActivity } from './fillActivity';
import { fillFolder } from './fillFolder';
import { fillPhotos } from './fillPhotos';
import { makeGroup } from './makeGroup';
import { type MannerName, manners } from './manners';
import { SharedPace } from './SharedPace';

type Operation = (
  cloud: Cloud,
  body: unknown,
  rest: string,
  query: URLSearchParams,
) => Answer | Promise<Answer>;

const operations: Record<string, Operation> = {
  'PUT faults': ({ control }, body) => {
    const mistake = control.faults.set(body);
    if (mistake) return refuse(400, mistake);
    control.underway.meet(control.faults);
    return json({});
  },
  'PUT manner': ({ control }, body) => {
    const { name } = fieldsOf(body);
    if (name !== undefined && !Object.hasOwn(manners, String(name)))
      return refuse(400, `Send as "name" one of ${Object.keys(manners).join(', ')}; {} ends it.`);
    control.manner = name as MannerName | undefined;
    return json({});
  },
  'GET log': ({ control }) => json(control.log.list()),
  'GET calls': ({ control }) => json(control.log.counts()),
  'GET history': ({ store }) => json(store.history.list()),
  'GET outbox': ({ control }) => json(control.outbox),
  'PATCH accounts': patchAccount,
  'POST expire': ({ store }, body) => {
    store.sessions.endAll(Number(fieldsOf(body).uid));
    return json({});
  },
  'POST expire-links': ({ store }) => {
    store.links.expireAll();
    return json({});
  },
  'POST expire-grants': ({ store }) => {
    store.grants.expireAll();
    return json({});
  },
  'PUT limits': ({ control }, body) => {
    const { name, calls, seconds } = fieldsOf(body);
    if (typeof name !== 'string' || !isCount(calls) || !isCount(seconds)) {
      return refuse(400, 'Send "name", "calls" and "seconds".');
    }
    control.limits.set(name, calls, seconds);
    return json({});
  },
  'PUT batch': ({ control }, body) => {
    const { limit } = fieldsOf(body);
    if (!isCount(limit)) return refuse(400, 'Send "limit".');
    control.limits.batch = limit;
    return json({});
  },
  'PUT refused-entries': ({ control }, body) => {
    control.refusedEntries.set(fieldsOf(body));
    return json({});
  },
  'PUT pace': ({ control }, body) => {
    const { seconds } = fieldsOf(body);
    if (!isCount(seconds)) return refuse(400, 'Send "seconds".');
    control.pace.seconds = seconds;
    return json({});
  },
  'PUT clock': ({ store }, body) => {
    const { aheadMs } = fieldsOf(body);
    if (!isCount(aheadMs)) return refuse(400, 'Send "aheadMs".');
    store.clock.aheadMs = aheadMs;
    return json({});
  },
  'PUT collection': ({ control }, body) => {
    if (!Array.isArray(body)) return refuse(400, 'Send a list of entries.');
    control.collection = body;
    return json({});
  },
  'PUT client-config': ({ control }, body) => {
    control.clientConfig = fieldsOf(body);
    return json({});
  },
  'PUT promotions': ({ control }, body) => {
    const { ads = [], notion } = fieldsOf(body);
    if (!Array.isArray(ads)) return refuse(400, 'Send "ads" as a list, or "notion", or both.');
    control.promotions = { ads, notion: notion as ActNotion };
    return json({});
  },
  'GET reports': ({ reports }, _body, _rest, query) => {
    const filter = {
      after: Number(query.get('after')) || 0,
      name: query.get('name') ?? undefined,
      source: query.get('source') ?? undefined,
    };
    return json(query.get('raw') === '1' ? reports.bodies(filter) : reports.list(filter));
  },
  'PUT collectors': ({ control }, body) => {
    const { whiteList = false, sampleMap = {} } = fieldsOf(body);
    if (typeof whiteList !== 'boolean' || !Object.values(fieldsOf(sampleMap)).every(Number.isFinite)) {
      return refuse(400, 'Send "whiteList", or "sampleMap" with numbers, or both.');
    }
    control.collectors = { whiteList, sampleMap: fieldsOf(sampleMap) as Record<string, number> };
    return json({});
  },
  'GET ad-reports': ({ control }) => json(control.adReports),
  'PUT update-offer': async ({ updateOffers }, body) => {
    const { folder, mandatory = false, share = 100 } = fieldsOf(body);
    if (folder === undefined) {
      updateOffers.end();
      return json({});
    }
    if (typeof folder !== 'string' || !isCount(share) || share < 1 || share > 100) {
      return refuse(
        400,
        'Send "folder", and "mandatory" and "share" (1 to 100) if you like; {} ends all offers.',
      );
    }
    try {
      return json({ version: await updateOffers.add(folder, { mandatory: mandatory === true, share }) });
    } catch (error) {
      return refuse(400, (error as Error).message);
    }
  },
  'PUT update-policy': ({ control }, body) => {
    control.updatePolicy = fieldsOf(body);
    return json({});
  },
  'GET version-reports': ({ control }) => json(control.versionReports),
  'POST fill': (cloud, body) => {
    const { uid, path, files = 0, folders = 0, ending = 'txt', kinds = false, safe_box } = fieldsOf(body);
    const account = accountOf(uid, cloud);
    const top = safe_box ? cloud.store.safeBoxes.get(account.uid) : account;
    if (!top) return refuse(404, 'The account has no safe box yet. Set one up in the client first.');
    if (typeof path !== 'string' || !isCount(files) || !isCount(folders)) {
      return refuse(400, 'Send "path", "files" and "folders".');
    }
    return json({
      dir_key: fillFolder(
        { uid: account.uid, main: top.main },
        path,
        { files, folders, ending: String(ending), kinds: kinds === true },
        cloud.store,
      ),
    });
  },
  'POST photos': async (cloud, body) => {
    const { uid, path, photos, years = 10, albums = 0 } = fieldsOf(body);
    if (typeof path !== 'string' || !isCount(photos) || !isCount(years) || !isCount(albums)) {
      return refuse(400, 'Send "path", "photos", "years" and "albums".');
    }
    await fillPhotos(accountOf(uid, cloud), path, { photos, years, albums }, cloud);
    return json({});
  },
  'POST activity': (cloud, body) => {
    const { uid, days } = fieldsOf(body);
    if (!isCount(days)) return refuse(400, 'Send "days".');
    cloud.store.whole(() => fillActivity(accountOf(uid, cloud), days, cloud.store));
    return json({});
  },
  'POST share': (cloud, body) => {
    const { uid, path, code = '' } = fieldsOf(body);
    const account = accountOf(uid, cloud);
    const node = typeof path === 'string' && nodeAt(account, path, cloud);
    if (!node || typeof code !== 'string') return refuse(404, `There is no ${path}.`);
    const share = { uid: account.uid, name: node.name, pwd: code, expires: 0, is_invitation: 0 } as const;
    return json({ share_key: makeSharePass(cloud.store.shares.add(share, [node.key]), cloud) });
  },
  'POST group': (cloud, body) => {
    const { uid, name, path } = fieldsOf(body);
    const folder = typeof path === 'string' ? nodeAt(accountOf(uid, cloud), path, cloud) : undefined;
    if (!folder?.is_dir) return refuse(404, `There is no folder ${path}.`);
    if (typeof name !== 'string') return refuse(400, 'Send "name" and "path".');
    return json({ dir_key: makeGroup(name, folder, cloud.store) });
  },
  'POST reset': ({ control, store }) => {
    control.reset();
    store.clock.aheadMs = 0;
    return json({});
  },
};

/** Only for programs on this machine: no page can send the header, and it takes this machine's own address. */
export async function answerControl(request: CloudRequest, cloud: Cloud): Promise<Answer> {
  if (!isFromThisMachine(request) || request.headers['x-cloud-control'] !== '1')
    return refuse(404, 'Not found');
  const [name = '', rest = ''] = request.after('/control/').split('/');
  const operation = operations[`${request.method} ${name}`];
  if (!operation) return refuse(404, 'There is no such operation.');
  return operation(cloud, await request.json(), rest, request.query);
}

/** The named account, or the first. */
const accountOf = (uid: unknown, { store }: Cloud): Account =>
  store.accounts.get(Number(uid)) ?? store.accounts.list()[0]!;

/** The path begins at the main folder. */
function nodeAt({ main }: Account, path: string, { store }: Cloud): DriveNode | undefined {
  const names = path.split('/').filter(Boolean);
  return names.reduce<DriveNode | undefined>(
    (folder, name) => folder && store.nodes.childNamed(folder.key, name),
    store.nodes.get(main),
  );
}

/** Any field of the user information, the password, and what isn't shown there: the limit of its uploads. */
function patchAccount(cloud: Cloud, body: unknown, uid: string): Answer {
  const { accounts, nodes, drive } = cloud.store;
  const account = accounts.get(Number(uid));
  if (!account) return refuse(404, 'There is no such account.');
  const { password, used_space, upload_speed, ...fields } = fieldsOf(body);
  const known = userInfoOf(account, cloud);
  const unknown = Object.keys(fields).find(field => !(field in known));
  if (unknown) return refuse(400, `The user information has no field "${unknown}".`);

  accounts.setInfo(account.uid, merged({ ...account.info }, fields) as unknown as AccountInfo);
  if (password !== undefined) {
    accounts.setPassword(account.uid, password === null ? null : md5Of(String(password)));
  }
  if (isCount(upload_speed)) {
    const { uploadPaces } = cloud.control;
    if (upload_speed) uploadPaces.set(account.uid, new SharedPace(upload_speed));
    else uploadPaces.delete(account.uid);
  }
  // Later changes of the files count on from here.
  if (isCount(used_space)) nodes.setSize(account.root, used_space - drive.sizeBeside(account.uid));
  return json(userInfoOf(accounts.get(account.uid)!, cloud));
}

const fieldsOf = (body: unknown): Fields => (typeof body === 'object' && body ? (body as Fields) : {});

function merged(old: Fields, changes: Fields): Fields {
  const entries = Object.entries(changes).map(([name, value]) => {
    return [name, isRecord(value) ? merged(fieldsOf(old[name]), value) : value];
  });
  return { ...old, ...Object.fromEntries(entries) };
}
