import type { DiskItem } from '../../../common/diskItem';
import type { DownloadLink } from '../../../common/downloadLink';
import { harbelSafeBox } from '../../../common/wire/harbelSafeBox';
import { translateRuntimeText } from '../../foundation/i18n/i18n';
import { needed } from '../../foundation/request/needed';
import type { RequestService } from '../../foundation/request/RequestService';
import type {
  SafeAnswer,
  SafeCodeTarget,
  SafeQuestionResult,
  SafeQuestionSet,
  SafeStrategy,
  SafeStrategyInfo,
} from '../records';
import {
  mapListPage,
  mapQuestionRef,
  mapSafeBoxLink,
  mapStrategy,
  type SafeBoxListPage,
  toWireQuestion,
  toWireStrategy,
} from './mapSafeBox';

/** A folder, and the one above it. */
export interface SafeBoxPlace {
  pdirKey: string;
  ppdirKey: string;
}

export type NamedItem = Pick<DiskItem, 'key' | 'isDir' | 'name'>;
/** A file or folder of the drive. */
export type DriveItem = Pick<DiskItem, 'key' | 'name' | 'isDir' | 'parentKey' | 'fileType'>;

/** Answers of the open box may bring a fresh token in place of the one that was sent. */
export interface FromSafeBox {
  renewedToken?: string;
}

export const safeBoxPageSize = 100;

const verifyTypes = { mail: 2, phone: 3 };
const toWireTarget = ({ kind, verifyId }: SafeCodeTarget) => ({
  verify_type: verifyTypes[kind],
  verify_id: verifyId,
});

/** A taken name gets a number. */
const file_exist_option = 2;

/** The commands of the safe box. Each `safeKey` is a password out of `sealPassword`. */
export class SafeBoxApi {
  constructor(private readonly request: Pick<RequestService, 'webapp'>) {}

  async checkStatus() {
    const answer = await this.request.webapp(harbelSafeBox.SafeBoxCheckStatus);
    const { safe_box_pdirkey: pdirKey = '', safe_box_dirkey: dirKey = '' } = answer;
    return { pdirKey, dirKey, hasPassword: Boolean(pdirKey && dirKey) };
  }

  async getPublicKey(): Promise<string> {
    const answer = await this.request.webapp(harbelSafeBox.SafeBoxPublicKeyGet);
    return answer.public_key || answer.rsa_public_key || '';
  }

  async verifyPassword(safeKey: string) {
    const data = { safe_key: safeKey };
    const answer = await this.request.webapp({ ...harbelSafeBox.SafeBoxPasswordVerify, data });
    const { safe_token: safeToken = '', is_correct: isCorrect = false, fail_retry_count } = answer;
    return { safeToken, isCorrect, failRetryCount: fail_retry_count };
  }

  /** The first one, or after the owner has proved to be the owner a new one. */
  async setPassword(request: { safeKey: string; strategy?: SafeStrategy; isReset?: boolean }) {
    const { safeKey, strategy, isReset } = request;
    const answer = await this.request.webapp({
      ...harbelSafeBox.SafeBoxPasswordSet,
      data: {
        safe_key: safeKey,
        ...(strategy && { safe_strategy: toWireStrategy(strategy) }),
        ...(isReset && { reset_password: true }),
      },
    });
    const {
      safe_token: safeToken = '',
      safe_box_pdirkey: pdirKey = '',
      safe_box_dirkey: dirKey = '',
    } = answer;
    return { safeToken, pdirKey, dirKey };
  }

  async modifyPassword(oldSafeKey: string, newSafeKey: string): Promise<void> {
    const data = { old_safe_key: oldSafeKey, new_safe_key: newSafeKey };
    await this.request.webapp({ ...harbelSafeBox.SafeBoxPasswordMod, data });
  }

  async getSafeStrategy(): Promise<SafeStrategyInfo> {
    const { safe_strategy = {} } = await this.request.webapp(harbelSafeBox.SafeBoxGetSafeStrategy);
    return mapStrategy(safe_strategy);
  }

  async setSafeStrategy(safeKey: string, strategy: SafeStrategy): Promise<void> {
    const data = { key_type: 0, safe_key: safeKey, safe_strategy: toWireStrategy(strategy) };
    await this.request.webapp({ ...harbelSafeBox.SafeBoxSetSafeStrategy, data });
  }

  /** Those to choose from, or those that the account has chosen. */
  async getSafeQuestions(which: 'all' | 'chosen'): Promise<SafeQuestionSet> {
    const data = which === 'chosen' ? { get_all_question: false } : {};
    const answer = await this.request.webapp({ ...harbelSafeBox.SafeBoxGetSafeQuestion, data });
    const { questions = [], is_set: isSet = false } = answer;
    return {
      questions: questions.map(item => ({
        ...mapQuestionRef(item),
        question: translateRuntimeText(item.question ?? ''),
      })),
      isSet,
    };
  }

  async verifySafeQuestion(answers: readonly SafeAnswer[]): Promise<SafeQuestionResult> {
    const items = answers.map(item => ({ ...toWireQuestion(item), answer: item.answer }));
    const result = await this.request.webapp({
      ...harbelSafeBox.SafeBoxVerifySafeQuestion,
      data: { items },
    });
    return {
      isCorrect: result.is_correct ?? false,
      failRetryCount: result.fail_retry_count,
      items: (result.items ?? []).map(item => ({
        ...mapQuestionRef(item),
        isCorrect: item.is_correct ?? false,
      })),
    };
  }

  async sendVerifyCode(target: SafeCodeTarget, isReset = false): Promise<void> {
    const data = { ...toWireTarget(target), ...(isReset && { is_reset_pwd: true }) };
    await this.request.webapp({ ...harbelSafeBox.SafeBoxSendVerifyCode, data });
  }

  /** Answers a signature, which stands for the code in a reset. */
  async checkVerifyCode(target: SafeCodeTarget, code: string): Promise<string> {
    const data = { ...toWireTarget(target), verify_code: code };
    const answer = await this.request.webapp({ ...harbelSafeBox.SafeBoxCheckVerifyCode, data });
    return answer.code_signature ?? '';
  }

  /** Works on a locked box, too. An empty destination is the box itself. */
  async moveIn(request: {
    items: readonly DriveItem[];
    dstDirKey: string;
    safeToken: string;
  }): Promise<void> {
    const { items, dstDirKey, safeToken } = request;
    const above = ({ parentKey }: DriveItem) => ({ pdir_key: parentKey, ppdir_key: '' });
    const { dirs, files } = apart(items);
    await this.request.webapp({
      ...harbelSafeBox.SafeBoxMoveIn,
      data: {
        dir_list: dirs.map(item => ({ dir_key: item.key, dir_name: '', ...above(item) })),
        file_list: files.map(item => ({ file_id: item.key, filename: '', ...above(item) })),
        file_exist_option,
        ...(safeToken && { safe_token: safeToken }),
        ...(dstDirKey && { dst_pdir_key: dstDirKey }),
      },
    });
  }

  // From here on inside the box.

  async listDir(
    safeToken: string,
    folder: { pdirKey: string; dirKey: string; dirName?: string; start: number },
  ): Promise<FromSafeBox & SafeBoxListPage> {
    const { pdirKey, dirKey, dirName = '', start } = folder;
    const listed = {
      dir_key: dirKey,
      dir_name: dirName,
      get_type: 0,
      start,
      count: safeBoxPageSize,
      sort_field: 2,
      reverse_order: false,
      get_abstract_url: true,
      get_dir_detail_info: true,
    };
    const { safe_rsp = {}, safe_token } = await this.request.webapp({
      ...harbelSafeBox.SafeBoxDirFileBatchList,
      data: { safe_token: safeToken, safe_req: { pdir_key: pdirKey, dir_list: [listed] } },
    });
    return { ...mapListPage(safe_rsp, dirKey), renewedToken: safe_token };
  }

  /** Answers nothing for a file that can't be fetched. */
  async getDownloadLink(
    safeToken: string,
    { pdirKey, fileId }: { pdirKey: string; fileId: string },
  ): Promise<FromSafeBox & { link?: DownloadLink }> {
    const file_list = [{ file_id: fileId, pdir_key: pdirKey }];
    const { safe_rsp = {}, safe_token } = await this.request.webapp({
      ...harbelSafeBox.SafeBoxFileBatchDownload,
      data: { safe_token: safeToken, safe_req: { file_list, download_type: 0 } },
    });
    const link = mapSafeBoxLink(safe_rsp);
    return { link: link && { ...link, fileId }, renewedToken: safe_token };
  }

  /** A folder of that name may be there already. */
  async createDir(
    safeToken: string,
    { pdirKey, ppdirKey, dirName }: SafeBoxPlace & { dirName: string },
  ): Promise<FromSafeBox & { dirKey: string; dirName: string }> {
    const place = { ppdir_key: ppdirKey, pdir_key: pdirKey };
    const { safe_rsp = {}, safe_token } = await this.request.webapp({
      ...harbelSafeBox.SafeBoxDirCreate,
      data: {
        safe_token: safeToken,
        safe_req: { ...place, dir_name: dirName, file_exist_option, create_type: 1 },
      },
    });
    return {
      dirKey: needed(safe_rsp.dir_key || undefined),
      dirName: safe_rsp.dir_name || dirName,
      renewedToken: safe_token,
    };
  }

  async rename(
    safeToken: string,
    { pdirKey, ppdirKey, item, newName }: SafeBoxPlace & { item: NamedItem; newName: string },
  ): Promise<void> {
    const place = { ppdir_key: ppdirKey, pdir_key: pdirKey };
    if (item.isDir) {
      const names = { dir_key: item.key, dst_dir_name: newName, src_dir_name: item.name };
      const data = { safe_token: safeToken, safe_req: { ...place, ...names } };
      await this.request.webapp({ ...harbelSafeBox.SafeBoxDirAttrModify, data });
    } else {
      const names = { file_id: item.key, filename: newName, src_filename: item.name };
      const data = { safe_token: safeToken, safe_req: { ...place, ...names } };
      await this.request.webapp({ ...harbelSafeBox.SafeBoxFileRename, data });
    }
  }

  async move(
    safeToken: string,
    from: SafeBoxPlace,
    items: readonly NamedItem[],
    to: SafeBoxPlace,
  ): Promise<void> {
    const data = { safe_token: safeToken, safe_req: toMove(from, items, to) };
    await this.request.webapp({ ...harbelSafeBox.SafeBoxDirFileBatchMove, data });
  }

  /** Into a folder of the drive. */
  async moveOut(
    safeToken: string,
    from: SafeBoxPlace,
    items: readonly NamedItem[],
    dirKey: string,
  ): Promise<void> {
    const to = { pdirKey: dirKey, ppdirKey: '' };
    const data = { safe_token: safeToken, safe_req: toMove(from, items, to) };
    await this.request.webapp({ ...harbelSafeBox.SafeBoxMoveOut, data });
  }

  /** The answer may say of single items that they are still there. */
  async remove(
    safeToken: string,
    from: SafeBoxPlace,
    items: readonly NamedItem[],
  ): Promise<FromSafeBox & { freedSpace: number; failedCount: number }> {
    const { safe_rsp = {}, safe_token } = await this.request.webapp({
      ...harbelSafeBox.SafeBoxDirFileBatchDel,
      data: { safe_token: safeToken, safe_req: toLists(from, items) },
    });
    const { freed_space: freedSpace = 0, dir_list = [], file_list = [] } = safe_rsp;
    const failedCount = [...dir_list, ...file_list].filter(({ retcode }) => retcode).length;
    return { freedSpace, failedCount, renewedToken: safe_token };
  }
}

const apart = <Item extends { isDir: boolean }>(items: readonly Item[]) => ({
  dirs: items.filter(({ isDir }) => isDir),
  files: items.filter(({ isDir }) => !isDir),
});

function toLists({ pdirKey, ppdirKey }: SafeBoxPlace, items: readonly NamedItem[]) {
  const place = { ppdir_key: ppdirKey, pdir_key: pdirKey };
  const { dirs, files } = apart(items);
  return {
    dir_list: dirs.map(({ key, name }) => ({ ...place, dir_key: key, dir_name: name })),
    file_list: files.map(({ key, name }) => ({ ...place, file_id: key, filename: name })),
  };
}

const toMove = (from: SafeBoxPlace, items: readonly NamedItem[], to: SafeBoxPlace) => ({
  src_ppdir_key: from.ppdirKey,
  src_pdir_key: from.pdirKey,
  ...toLists(from, items),
  dst_ppdir_key: to.ppdirKey,
  dst_pdir_key: to.pdirKey,
  file_exist_option,
});
