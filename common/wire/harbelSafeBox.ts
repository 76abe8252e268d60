import { change, command, commandsOf, deed, type Empty } from './command';
import type { DirBatchListRequest } from './harbelOrdisk';
import type {
  BatchDeleteRequest,
  BatchDownloadAnswer,
  BatchDownloadRequest,
  BatchTargetRequest,
  DirCreateRequest,
  DirEntry,
  DirRenameRequest,
  FileEntry,
  FileRenameRequest,
  FileUploadAnswer,
  FileUploadRequest,
  ItemResult,
} from './harbelOrdiskClient';

/** Files behind a password of their own. Commands inside the box carry the token of its unlock. */
export const harbelSafeBox = commandsOf('harbelSafeBox', {
  SafeBoxGetSafeQuestion: command<{ get_all_question?: boolean }, SafeQuestionsAnswer>(28400),
  SafeBoxVerifySafeQuestion: deed<{ items: SafeAnswer[] }, SafeQuestionVerifyAnswer>(28401),
  /** The first set-up, and the reset after the owner has proved to be the owner. */
  SafeBoxPasswordSet: deed<SafePasswordSetRequest, SafePasswordSetAnswer>(28403),
  SafeBoxPasswordMod: deed<{ old_safe_key: string; new_safe_key: string }, Empty>(28404),
  SafeBoxPasswordVerify: deed<{ safe_key: string }, SafePasswordVerifyAnswer>(28405),
  SafeBoxCheckStatus: command<Empty, SafeStatusAnswer>(28406),
  SafeBoxPublicKeyGet: command<Empty, { public_key: string; rsa_public_key?: string }>(28408),
  SafeBoxDirFileBatchList: command<InBox<DirBatchListRequest>, FromBox<SafeListAnswer>>(28411),
  SafeBoxFileUpload: deed<InBox<FileUploadRequest>, FileUploadAnswer & { safe_rsp?: FileUploadAnswer }>(
    28415,
  ),
  SafeBoxFileBatchDownload: command<InBox<BatchDownloadRequest>, FromBox<SafeDownloadAnswer>>(28420),
  SafeBoxDirFileBatchDel: deed<InBox<BatchDeleteRequest>, FromBox<SafeDeleteAnswer>>(28425),
  SafeBoxFileRename: change<InBox<FileRenameRequest>, Empty>(28430),
  SafeBoxDirCreate: deed<InBox<DirCreateRequest>, FromBox<{ dir_key: string; dir_name: string }>>(28431),
  SafeBoxDirAttrModify: change<InBox<DirRenameRequest>, Empty>(28432),
  SafeBoxDirFileBatchMove: deed<InBox<BatchTargetRequest>, Empty>(28433),
  /** Works on a locked box, too. */
  SafeBoxMoveIn: deed<SafeMoveInRequest, Empty>(28450),
  SafeBoxMoveOut: deed<InBox<BatchTargetRequest>, Empty>(28451),
  SafeBoxCheckVerifyCode: deed<SafeCodeRequest & { verify_code: string }, { code_signature: string }>(28459),
  SafeBoxSendVerifyCode: deed<SafeCodeRequest & { is_reset_pwd?: boolean }, Empty>(28460),
  SafeBoxGetSafeStrategy: command<Empty, { safe_strategy?: SafeStrategyAnswer }>(28461),
  SafeBoxSetSafeStrategy: deed<
    { key_type: number; safe_key: string; safe_strategy: SafeWireStrategy },
    Empty
  >(28462),
});

interface InBox<Request> {
  safe_token: string;
  safe_req: Request;
}

/** A fresh token may come along; it belongs in the place of the one that was sent. */
interface FromBox<Answer> {
  safe_token?: string;
  safe_rsp: Answer;
}

export interface SafeStatusAnswer {
  /** Both keys are empty before a password is set. */
  safe_box_pdirkey: string;
  safe_box_dirkey: string;
  /** How many tries are left. */
  pwd_retry_cnt: number;
}

export interface SafeQuestion {
  /** 1 or 2: each has its own questions to choose from. */
  step_id: number;
  ques_id: number;
}

export type SafeAnswer = SafeQuestion & { answer: string };

export interface SafeQuestionsAnswer {
  questions: (SafeQuestion & { question: string })[];
  is_set: boolean;
  is_set_phone: boolean;
  is_pwd_open: boolean;
  is_safe_box_open: boolean;
}

export interface SafeQuestionVerifyAnswer {
  is_correct: boolean;
  fail_retry_count?: number;
  items: (SafeQuestion & { is_correct: boolean })[];
}

/** How an owner proves to be the owner. */
export type SafeWireStrategy =
  | { verify_type: 1; items: SafeAnswer[] }
  | { verify_type: 2; mail_item: SafeWireProof }
  | { verify_type: 3; phone_item: SafeWireProof };

export interface SafeWireProof {
  /** A phone number or a mail address. */
  verify_id: string;
  verify_code: string;
}

export interface SafeStrategyAnswer {
  verify_type: number;
  phone_item?: { verify_id: string; verify_code?: string };
  mail_item?: { verify_id: string; verify_code?: string };
  items?: SafeQuestion[];
}

export interface SafePasswordSetRequest {
  safe_key: string;
  safe_strategy?: SafeWireStrategy;
  reset_password?: boolean;
}

export interface SafePasswordSetAnswer {
  safe_token: string;
  safe_box_pdirkey: string;
  safe_box_dirkey: string;
}

export interface SafePasswordVerifyAnswer {
  is_correct: boolean;
  safe_token?: string;
  fail_retry_count?: number;
}

export interface SafeCodeRequest {
  /** 2: by mail, 3: by phone. */
  verify_type: number;
  /** For a reset, as the service shows it: with some signs hidden. */
  verify_id: string;
}

export interface SafeListAnswer {
  dir_list: {
    pdir_key: string;
    dir_list: DirEntry[];
    file_list: FileEntry[];
    finish_flag: boolean;
    total_dir_count: number;
    total_file_count: number;
  }[];
}

export interface SafeDownloadAnswer {
  file_list: (BatchDownloadAnswer['file_list'][number] & {
    /** With a server's name, it stands in for an address. */
    encode_url?: string;
    server_name?: string;
    https_server_name?: string;
    download_ip?: string;
    sha?: string;
  })[];
}

export interface SafeDeleteAnswer {
  freed_space: number;
  freed_index_cnt: number;
  dir_list: (ItemResult & { dir_key: string })[];
  file_list: (ItemResult & { file_id: string })[];
}

export interface SafeMoveInRequest {
  dir_list: { dir_key: string; dir_name: string; pdir_key: string; ppdir_key: string }[];
  file_list: { file_id: string; filename: string; pdir_key: string; ppdir_key: string }[];
  file_exist_option: number;
  safe_token?: string;
  /** The box itself when absent. */
  dst_pdir_key?: string;
}
