export type SafeBoxSetupStatus = 'unknown' | 'ready' | 'not_setup' | 'not_member' | 'vip_expired';

/** Step 1 or 2: each has its own questions to choose from. */
export interface SafeQuestionRef {
  stepId: number;
  quesId: number;
}

export type SafeQuestion = SafeQuestionRef & { question: string };
export type SafeAnswer = SafeQuestionRef & { answer: string };

/** How an owner who has forgotten the password proves to be the owner. */
export type SafeStrategy =
  | { kind: 'questions'; items: SafeAnswer[] }
  | {
      kind: 'phone' | 'mail';
      /** A phone number or a mail address. */
      verifyId: string;
      /** As it was typed, or the signature that a check has given for it. */
      verifyCode: string;
    };

/** What is set of it. The service masks the ids, and takes them back so. */
export interface SafeStrategyInfo {
  phone?: string;
  mail?: string;
  questions: SafeQuestionRef[];
}

export interface SafeQuestionSet {
  questions: SafeQuestion[];
  /** Whether the account has chosen some. */
  isSet: boolean;
}

export interface SafeQuestionResult {
  isCorrect: boolean;
  /** How many tries are left today. */
  failRetryCount?: number;
  items: (SafeQuestionRef & { isCorrect: boolean })[];
}

/** Where codes are sent to. */
export interface SafeCodeTarget {
  kind: 'phone' | 'mail';
  verifyId: string;
}
