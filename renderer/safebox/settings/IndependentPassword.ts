import '../../../bridge/page/globals';
import type { Command, Loose } from '../../../common/wire/command';
import { commandPath, makeRequest, readAnswer } from '../../../common/wire/envelope';
import { harbelPwd } from '../../../common/wire/harbelPwd';
import { noteIndependentPassword } from '../../foundation/account/accountMemory';
import { UserScopedStorage } from '../../foundation/account/UserScopedStorage';
import { md5Hex } from '../../foundation/crypto';
import { DomainError } from '../../foundation/errors';
import { getClientAppId } from '../../foundation/helpers/clientAppId';
import { translate, translateRuntimeText } from '../../foundation/i18n/i18n';
import type { PlatformAdapter } from '../../foundation/platform/PlatformAdapter';

const cookieName = 'pwd_token';
const timeoutMs = 15_000;

type Needs = Pick<PlatformAdapter, 'network' | 'cookie' | 'storage' | 'auth'>;

/**
 * The password that the account asks for at each start of the client. The service says best itself why it refuses one,
 * so its words are shown, and not those of the table of return codes.
 */
export class IndependentPassword {
  constructor(private readonly platform: Needs) {}

  async isSet(): Promise<boolean> {
    return (await this.call(harbelPwd.PwdQuery, {})).pwd_open ?? false;
  }

  async set(password: string): Promise<void> {
    const setting = this.call(harbelPwd.PwdAdd, { pwd_md5: md5Hex(password) });
    this.keepToken(await setting.catch(unlessDone(() => this.verify(password))));
    // The client may quit before its main page has heard of it, and start without a network.
    const uid = (await this.platform.auth.getCredential())?.uid;
    if (uid) noteIndependentPassword(new UserScopedStorage(this.platform.storage), uid);
  }

  async change(current: string, password: string): Promise<void> {
    const digests = { old_pwd_md5: md5Hex(current), new_pwd_md5: md5Hex(password) };
    const changing = this.call(harbelPwd.PwdModify, digests);
    this.keepToken(await changing.catch(unlessDone(() => this.verify(password))));
  }

  async remove(current: string): Promise<void> {
    const failure = (retcode: number) => translate('删除失败 ({{retcode}})', { retcode });
    const removing = this.call(harbelPwd.PwdDelete, { pwd_md5: md5Hex(current) }, failure);
    await removing.catch(unlessDone(async () => !(await this.isSet())));
    this.platform.cookie.delete(cookieName, { domain: vdBuild.webDomain, path: '/' });
  }

  private verify(password: string) {
    return this.call(harbelPwd.PwdVerify, { pwd_md5: md5Hex(password), is_get_pwd_token: true });
  }

  private keepToken({ pwd_token }: { pwd_token?: string }): void {
    if (!pwd_token) return;
    const secure = location.protocol === 'https:';
    const cookie = { domain: vdBuild.webDomain, path: '/', secure, sameSite: 'Lax' };
    this.platform.cookie.set(cookieName, pwd_token, cookie);
  }

  private async call<Request extends object, Answer extends object>(
    { protocol, name, cmd, isChange, isOnce }: Command<Request, Answer>,
    data: NoInfer<Request>,
    unexplained = (retcode: number) => translate('协议错误 ({{retcode}})', { retcode }),
  ): Promise<Loose<Answer>> {
    const header = { cmd, appid: getClientAppId(), seq: Math.floor(Math.random() * 2e9), type: 1 };
    const { status, body } = await this.platform.network.request({
      url: vdBuild.siteAddress + commandPath(protocol, name),
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: makeRequest(name, header, data),
      timeoutMs,
      isChange,
      isOnce,
    });
    if (status !== 200) throw new UnansweredError(status);
    const answer = readAnswer(name, body);
    if (answer.state === 'done') return answer.data as Loose<Answer>;
    if (answer.state === 'malformed') throw failed(translate('服务器返回的数据有误，请稍后重试'));
    const reason = typeof answer.message === 'string' ? answer.message : '';
    throw failed(reason ? translateRuntimeText(reason) : unexplained(answer.code));
  }
}

const failed = (message: string) => new DomainError({ code: 'pwd/failed', message });

class UnansweredError extends DomainError {
  constructor(status: number) {
    super({ code: 'pwd/failed', message: translate('网络请求失败 ({{status}})', { status }) });
  }
}

/** Without an answer the service may have done it all the same. `look` answers nothing, or fails, if it hasn't. */
const unlessDone =
  <Done>(look: () => Promise<Done>) =>
  async (error: unknown): Promise<Done> => {
    const done = error instanceof UnansweredError && (await look().catch(() => undefined));
    if (!done) throw error;
    return done;
  };
