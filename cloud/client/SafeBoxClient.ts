import { constants, hash, publicEncrypt } from 'node:crypto';
import type { FileUploadRequest } from '../../common/wire/harbelOrdiskClient';
import { harbelSafeBox as commands, type SafeWireStrategy } from '../../common/wire/harbelSafeBox';
import type { CloudClient } from './CloudClient';
import { uploadFile } from './uploadFile';

/** A safe box as its owner's client uses it, for tests and scripts. */
export class SafeBoxClient {
  /** Empty until the box is open. */
  token = '';
  /** The box's folder. */
  main = '';

  constructor(readonly user: CloudClient) {}

  /** Answers the password as it travels. */
  async keyOf(password: string, { uid = this.user.cookies.get('uid')!, ageMs = 0 } = {}): Promise<string> {
    const { public_key } = await this.user.call(commands.SafeBoxPublicKeyGet, {});
    const digest = hash('sha1', password + uid);
    const time = String(Math.trunc((Date.now() - ageMs) / 1000));
    const text = JSON.stringify({ password: digest, uin: uid, time });
    return publicEncrypt(
      { key: public_key, padding: constants.RSA_PKCS1_PADDING },
      Buffer.from(text),
    ).toString('hex');
  }

  /** Has a code sent, and reads it where it would have arrived. */
  async codeTo(verify_id: string, more: { is_reset_pwd?: true } = {}): Promise<string> {
    const verify_type = verify_id.includes('@') ? 2 : 3;
    await this.user.call(commands.SafeBoxSendVerifyCode, { verify_type, verify_id, ...more });
    const outbox = (await this.user.control('GET', 'outbox')) as { uid: number; code: string }[];
    return outbox.findLast(({ uid }) => String(uid) === this.user.cookies.get('uid'))!.code;
  }

  /** Answers the signature that stands for a right code. */
  async signatureOf(verify_id: string, verify_code: string): Promise<string> {
    const verify_type = verify_id.includes('@') ? 2 : 3;
    const asked = { verify_type, verify_id, verify_code };
    return (await this.user.call(commands.SafeBoxCheckVerifyCode, asked)).code_signature;
  }

  /** The box is open afterwards. */
  async setUp(password: string, safe_strategy?: SafeWireStrategy): Promise<this> {
    const asked = { safe_key: await this.keyOf(password), ...(safe_strategy && { safe_strategy }) };
    const { safe_token, safe_box_dirkey } = await this.user.call(commands.SafeBoxPasswordSet, asked);
    this.token = safe_token;
    this.main = safe_box_dirkey;
    return this;
  }

  /** Answers how many tries are left, or nothing when the box is open. */
  async unlock(password: string): Promise<number | undefined> {
    const safe_key = await this.keyOf(password);
    const answer = await this.user.call(commands.SafeBoxPasswordVerify, { safe_key });
    if (!answer.is_correct) return answer.fail_retry_count;
    this.token = answer.safe_token!;
    this.main = (await this.user.call(commands.SafeBoxCheckStatus, {})).safe_box_dirkey;
  }

  async list(dir_key = this.main, start = 0, count = 100) {
    const paging = { get_type: 0, start, count, sort_field: 2, reverse_order: false };
    const dir = { dir_key, dir_name: '', ...paging, get_abstract_url: true, get_dir_detail_info: true };
    const { safe_token, safe_rsp } = await this.user.call(commands.SafeBoxDirFileBatchList, {
      safe_token: this.token,
      safe_req: { pdir_key: '', dir_list: [dir] },
    });
    if (safe_token) this.token = safe_token;
    return safe_rsp.dir_list[0]!;
  }

  async names(folder?: string): Promise<string[]> {
    const { dir_list, file_list } = await this.list(folder);
    return [...dir_list.map(({ dir_name }) => dir_name), ...file_list.map(({ filename }) => filename)];
  }

  ask = (safe_req: FileUploadRequest) =>
    this.user.call(commands.SafeBoxFileUpload, { safe_token: this.token, safe_req });

  upload = (name: string, content: Uint8Array, folder = this.main) =>
    uploadFile(this.user, { folder, name, content }, this.ask);

  /** Answers the folder's key. */
  async createFolder(dir_name: string, pdir_key = this.main): Promise<string> {
    const safe_req = { ppdir_key: '', pdir_key, dir_name, file_exist_option: 2, create_type: 1 };
    const { safe_rsp } = await this.user.call(commands.SafeBoxDirCreate, {
      safe_token: this.token,
      safe_req,
    });
    return safe_rsp.dir_key;
  }

  /** Answers the address, with the cookie that belongs to it. */
  async linkTo(file_id: string): Promise<{ address: string; cookie: string }> {
    const { safe_rsp } = await this.user.call(commands.SafeBoxFileBatchDownload, {
      safe_token: this.token,
      safe_req: { file_list: [{ file_id, pdir_key: '' }], download_type: 0 },
    });
    const { retcode, download_url = '', cookie_name, cookie_value } = safe_rsp.file_list[0]!;
    if (retcode) throw new Error(`${retcode}`);
    return { address: download_url, cookie: `${cookie_name}=${cookie_value}` };
  }

  /** From the drive; also into a locked box. */
  moveIn = (files: string[], dirs: string[] = []) =>
    this.user.call(commands.SafeBoxMoveIn, { ...entries(files, dirs), file_exist_option: 2 });

  moveOut = (dst_pdir_key: string, files: string[], dirs: string[] = []) =>
    this.user.call(commands.SafeBoxMoveOut, {
      safe_token: this.token,
      safe_req: {
        ...entries(files, dirs),
        src_ppdir_key: '',
        src_pdir_key: this.main,
        dst_ppdir_key: '',
        dst_pdir_key,
        file_exist_option: 2,
      },
    });
}

const entries = (files: string[], dirs: string[]) => ({
  dir_list: dirs.map(dir_key => ({ dir_key, dir_name: '', pdir_key: '', ppdir_key: '' })),
  file_list: files.map(file_id => ({ file_id, filename: '', pdir_key: '', ppdir_key: '' })),
});
