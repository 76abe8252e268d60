import type { harbelSafeBox, SafeStrategyAnswer } from '../../common/wire/harbelSafeBox';
import type { Cloud } from '../Cloud';
import { downloadLink } from '../contents/downloads';
import { answerUpload } from '../contents/transfer';
import { list, natural, text, whole } from '../fields';
import { Refusal } from '../refusal';
import { contactKind, contactNamed, masked, storedContact } from '../safebox/contacts';
import { checkAnswers, isSafePassword, newProof, proveOwner, safeBoxOf } from '../safebox/ownership';
import { safeQuestions } from '../safebox/questions';
import type { Account } from '../store/AccountTable';
import { attempt } from './attempt';
import { batch } from './batch';
import { dirEntry, fileEntry } from './entries';
import { uploadedFile } from './harbelOrdiskClient';
import type { Rows } from './row';

const isMember = ({ info }: Account) => info.harbel_flag > 0;

export const safeBoxRows: Rows<typeof harbelSafeBox> = {
  SafeBoxCheckStatus({ uid }, _, { store }) {
    const { root = '', main = '' } = store.safeBoxes.get(uid) ?? {};
    const pwd_retry_cnt = store.tries.left(uid, 'safePassword');
    return { safe_box_pdirkey: root, safe_box_dirkey: main, pwd_retry_cnt };
  },

  async SafeBoxPublicKeyGet(_account, _data, { safeKeys }) {
    return { public_key: await safeKeys.publicKey() };
  },

  /** The wrong password is an answer, not a failure. */
  async SafeBoxPasswordVerify({ uid }, { safe_key }, { store, safeKeys }, _source, session) {
    const password = await safeKeys.open(text(safe_key), uid);
    if (isSafePassword(uid, password, store)) {
      return { is_correct: true, safe_token: store.unlocks.start(uid, session) };
    }
    return { is_correct: false, fail_retry_count: store.tries.left(uid, 'safePassword') };
  },

  async SafeBoxPasswordSet(account, data, cloud, _source, session) {
    const { uid } = account;
    const { store, safeKeys } = cloud;
    const { safeBoxes, safeBox, unlocks, tries } = store;
    const password = await safeKeys.open(text(data.safe_key), uid);
    if (data.reset_password) {
      const { root, main } = safeBoxOf(uid, store);
      proveOwner(uid, data.safe_strategy, cloud);
      store.whole(() => {
        safeBoxes.setPassword(uid, password);
        unlocks.endAll(uid);
        tries.forget(uid, 'safePassword');
      });
      return { safe_token: '', safe_box_pdirkey: root, safe_box_dirkey: main };
    }
    if (safeBoxes.get(uid)) throw new Refusal(25712);
    if (!isMember(account)) throw new Refusal(25700);
    const keep = data.safe_strategy && newProof(uid, data.safe_strategy, cloud);
    return store.whole(() => {
      safeBox.create(uid, password);
      keep?.();
      const { root, main } = safeBoxes.get(uid)!;
      return {
        safe_token: unlocks.start(uid, session),
        safe_box_pdirkey: root,
        safe_box_dirkey: main,
      };
    });
  },

  async SafeBoxPasswordMod({ uid }, { old_safe_key, new_safe_key }, { store, safeKeys }) {
    const before = await safeKeys.open(text(old_safe_key), uid);
    const password = await safeKeys.open(text(new_safe_key), uid);
    if (!isSafePassword(uid, before, store)) throw new Refusal(25703);
    store.whole(() => {
      store.safeBoxes.setPassword(uid, password);
      store.unlocks.endAll(uid);
    });
    return {};
  },

  SafeBoxGetSafeQuestion({ uid, hasPassword }, { get_all_question }, { store }) {
    const box = store.safeBoxes.get(uid);
    const chosen = store.safeBoxes.questions(uid);
    const isChosen = ({ step_id, ques_id }: { step_id: number; ques_id: number }) =>
      chosen.some(({ step, question }) => step === step_id && question === ques_id);
    return {
      questions: get_all_question === false ? safeQuestions.filter(isChosen) : safeQuestions,
      is_set: chosen.length > 0,
      is_set_phone: Boolean(box?.phone),
      is_pwd_open: hasPassword,
      is_safe_box_open: Boolean(box),
    };
  },

  SafeBoxVerifySafeQuestion({ uid }, { items }, { store }) {
    const { isRight, checked } = checkAnswers(uid, items, store);
    return {
      is_correct: isRight,
      ...(!isRight && { fail_retry_count: store.tries.left(uid, 'safeAnswers') }),
      items: checked.map(({ step, question, isRight }) => ({
        step_id: step,
        ques_id: question,
        is_correct: isRight,
      })),
    };
  },

  SafeBoxSendVerifyCode({ uid }, { verify_type, verify_id, is_reset_pwd }, { store, control, verifyCodes }) {
    const kind = contactKind(verify_type);
    const id = is_reset_pwd
      ? storedContact(kind, verify_id, safeBoxOf(uid, store))
      : contactNamed(kind, verify_id, store.safeBoxes.get(uid));
    if (!store.tries.left(uid, 'sentCodes')) throw new Refusal(190054);
    store.tries.add(uid, 'sentCodes');
    const code = verifyCodes.make({ uid, kind, id });
    control.outbox.push({ time: store.clock.now(), uid, to: id, code });
    return {};
  },

  SafeBoxCheckVerifyCode({ uid }, { verify_type, verify_id, verify_code }, { store, verifyCodes }) {
    const kind = contactKind(verify_type);
    const id = contactNamed(kind, verify_id, store.safeBoxes.get(uid));
    return { code_signature: verifyCodes.check({ uid, kind, id }, text(verify_code)) };
  },

  /** Whoever asks may have forgotten the password, or not be the owner. */
  SafeBoxGetSafeStrategy({ uid }, _, { store }) {
    const { phone, mail } = store.safeBoxes.get(uid) ?? {};
    const items = store.safeBoxes
      .questions(uid)
      .map(({ step, question }) => ({ step_id: step, ques_id: question }));
    if (!phone && !mail && !items.length) return {};
    const safe_strategy: SafeStrategyAnswer = {
      verify_type: phone ? 3 : mail ? 2 : 1,
      ...(phone && { phone_item: { verify_id: masked('phone', phone) } }),
      ...(mail && { mail_item: { verify_id: masked('mail', mail) } }),
      items,
    };
    return { safe_strategy };
  },

  async SafeBoxSetSafeStrategy({ uid }, { safe_key, safe_strategy }, cloud) {
    const password = await cloud.safeKeys.open(text(safe_key), uid);
    if (!isSafePassword(uid, password, cloud.store)) throw new Refusal(25703);
    newProof(uid, safe_strategy, cloud)();
    return {};
  },

  SafeBoxDirFileBatchList: inBox(({ uid, unlock, renewed }, { dir_list }, cloud) => {
    const { nodes, rights } = cloud.store;
    const folders = list(dir_list);
    if (folders.length > cloud.control.limits.batch) throw new Refusal(1086);
    const lists = folders.map(({ dir_key, start, count, get_abstract_url }) => {
      const folder = rights.folder('safe', uid, text(dir_key));
      const wanted = whole(count, { from: 1, to: 500, or: 100 });
      const found = nodes.childrenFrom(folder.key, natural(start), wanted + 1);
      const page = found.slice(0, wanted);
      const options = { thumbsFor: get_abstract_url ? uid : undefined, unlock, details: true };
      return {
        pdir_key: folder.parent,
        dir_list: page.filter(node => node.is_dir).map(node => dirEntry(node, folder.parent, options)),
        file_list: page
          .filter(node => !node.is_dir)
          .map(node => fileEntry(node, folder.parent, cloud, options)),
        finish_flag: found.length <= wanted,
        total_dir_count: folder.sub_dir_count,
        total_file_count: nodes.countFiles(folder.key),
      };
    });
    return { ...renewed(), safe_rsp: { dir_list: lists } };
  }),

  /** What was permitted once may come to its end after the box is locked, and after the membership. */
  SafeBoxFileUpload: inBox(({ account, source }, file, cloud) => {
    if (!isMember(account)) throw new Refusal(25701);
    const asked = { ...uploadedFile(file), in_safe_box: 1 } as const;
    return answerUpload(account, asked, cloud, source);
  }),

  SafeBoxFileBatchDownload: inBox(({ uid, unlock, renewed }, data, cloud) => {
    const { files } = batch(data, cloud);
    const file_list = files.map(key => ({
      file_id: key,
      ...attempt(key, cloud, () => downloadLink(uid, key, cloud, { unlock })),
    }));
    return { ...renewed(), safe_rsp: { file_list } };
  }),

  SafeBoxDirFileBatchDel: inBox(({ uid, renewed }, data, cloud) => {
    const { dirs, files } = batch(data, cloud);
    const freed = { size: 0, entries: 0 };
    const remove = (key: string) =>
      attempt(key, cloud, () => {
        const { size, entries } = cloud.store.safeBox.remove(uid, key);
        freed.size += size;
        freed.entries += entries;
        return {};
      });
    const dir_list = dirs.map(key => ({ dir_key: key, ...remove(key) }));
    const file_list = files.map(key => ({ file_id: key, ...remove(key) }));
    const safe_rsp = { freed_space: freed.size, freed_index_cnt: freed.entries, dir_list, file_list };
    return { ...renewed(), safe_rsp };
  }),

  SafeBoxDirCreate: inBox(({ uid, renewed }, { pdir_key, dir_name }, { store }) => {
    const { key, name } = store.drive.createFolder(uid, text(pdir_key), text(dir_name), 'safe');
    return { ...renewed(), safe_rsp: { dir_key: key, dir_name: name } };
  }),

  SafeBoxFileRename: inBox(({ uid }, { file_id, filename }, { store }) => {
    store.drive.rename(uid, text(file_id), text(filename), 'safe');
    return {};
  }),

  SafeBoxDirAttrModify: inBox(({ uid }, { dir_key, dst_dir_name }, { store }) => {
    store.drive.rename(uid, text(dir_key), text(dst_dir_name), 'safe');
    return {};
  }),

  SafeBoxDirFileBatchMove: inBox(({ uid }, data, cloud) => {
    cloud.store.drive.move(uid, keysOf(data, cloud), text(data.dst_pdir_key), 'safe');
    return {};
  }),

  SafeBoxMoveIn(account, data, cloud, _source, session) {
    const { uid } = account;
    const { safeBoxes, safeBox, unlocks } = cloud.store;
    const box = safeBoxes.get(uid);
    if (!isMember(account)) throw new Refusal(box ? 25701 : 25700);
    if (!box) throw new Refusal(25702);
    const target = text(data.dst_pdir_key ?? '') || box.main;
    // Only who has opened the box knows its folders.
    if (target !== box.main && !unlocks.open(uid, session, text(data.safe_token ?? '')))
      throw new Refusal(25707);
    safeBox.moveIn(uid, keysOf(data, cloud), target);
    return {};
  },

  SafeBoxMoveOut: inBox(({ uid }, data, cloud) => {
    cloud.store.safeBox.moveOut(uid, keysOf(data, cloud), text(data.dst_pdir_key));
    return {};
  }),
};

interface Visit {
  uid: number;
  account: Account;
  source: string;
  /** To which the addresses of pictures and contents belong. */
  unlock: string;
  /** A new token when that of the request is no longer fresh. */
  renewed(): { safe_token?: string };
}

/** For all that happens in the box: only with the token of an unlock that is live, and the session's own. */
function inBox<Request extends object, Answer extends object>(
  run: (visit: Visit, request: Request, cloud: Cloud) => Answer,
) {
  return (
    account: Account,
    { safe_token, safe_req }: { safe_token: string; safe_req: Request },
    cloud: Cloud,
    source: string,
    session: string,
  ): Answer => {
    const { uid } = account;
    const opened = cloud.store.unlocks.open(uid, session, String(safe_token));
    if (!opened) throw new Refusal(25707);
    const renewed = () => (opened.renewed ? { safe_token: opened.renewed() } : {});
    return run({ uid, account, source, unlock: opened.id, renewed }, Object(safe_req), cloud);
  };
}

/** Clients send all that is selected in one request, so there is no limit. A key that comes twice counts once. */
function keysOf(
  { dir_list, file_list }: { dir_list?: { dir_key: string }[]; file_list?: { file_id: string }[] },
  { control }: Cloud,
): string[] {
  const dirs = list(dir_list).map(({ dir_key }) => text(dir_key));
  const files = list(file_list).map(({ file_id }) => text(file_id));
  const keys = [...new Set([...dirs, ...files])];
  for (const key of keys) control.refusedEntries.check(key);
  return keys;
}
