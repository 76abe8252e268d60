import { randomInt } from 'node:crypto';
import { channels } from '../../bridge/channels';
import { clientAppId } from '../../common/clientAppId';
import type { Config } from '../../common/config';
import { commandPath, makeRequest, readAnswer } from '../../common/wire/envelope';
import { harbelPwd } from '../../common/wire/harbelPwd';
import type { CredentialStore } from '../account/CredentialStore';
import { record, text } from '../bridge/checked';
import type { BridgeRegistry } from '../bridge/registry';
import { createMainLogger } from '../log/logger';
import type { WebRequestProxy } from '../network/WebRequestProxy';

const log = createMainLogger('ipc:privacy');

interface IndependentPasswordNeeds {
  registry: BridgeRegistry;
  config: Config;
  credentials: CredentialStore;
  webRequests: WebRequestProxy;
}

/** Sets the account's independent password. Every failure is told in the answer. */
export function registerIndependentPasswordHandlers(needs: IndependentPasswordNeeds): void {
  needs.registry.handle(channels.privacy.setIndependentPassword, async (_page, request) => {
    try {
      return { pwdToken: await setIndependentPassword(needs, text(record(request).pwdMd5)) };
    } catch (error) {
      log.error('[privacy:setIndependentPassword] failed:', error);
      return { error: (error instanceof Error && error.message) || '设置失败' };
    }
  });
}

async function setIndependentPassword(
  { config, credentials, webRequests }: IndependentPasswordNeeds,
  pwdMd5: string,
): Promise<string> {
  const credential = credentials.loadCredential();
  if (!credential) throw new Error('未登录，请先登录');
  const { protocol, name, cmd } = harbelPwd.PwdAdd;
  const header = {
    cmd,
    uin: credential.uid,
    appid: clientAppId(process.platform === 'darwin'),
    seq: randomInt(2_000_000_000),
    type: 1,
    yelk_openid: credential.uidKey,
    env_id: '',
  };
  const { status, body } = await webRequests.request({
    url: config.siteAddress + commandPath(protocol, name),
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: makeRequest(name, header, { pwd_md5: pwdMd5 }),
  });
  if (status === 0) throw new Error(String(Object(body).error));
  if (status < 200 || status > 299) throw new Error(`网络请求失败 (${status})`);
  const answer = readAnswer(name, body);
  if (answer.state === 'malformed') throw new Error('设置失败');
  if (answer.state === 'refused') throw new Error(String(answer.message || `协议错误 (${answer.code})`));
  return String(Object(answer.data).pwd_token ?? '');
}
