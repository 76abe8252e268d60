import { ApiError, SafeBoxError } from '../../foundation/errors';
import { translate } from '../../foundation/i18n/i18n';
import type { SafeBoxApi } from '../api/SafeBoxApi';
import { sealPassword } from '../api/safeKey';
import type { SafeAnswer, SafeCodeTarget, SafeStrategy } from '../records';
import { failingByClock, failingPlainly } from './safeBoxFailures';

interface PasswordsNeeds {
  api: SafeBoxApi;
  getUid(): Promise<string | undefined>;
}

/** The box's password, and how its owner gets in without it. */
export class SafeBoxPasswords {
  constructor(private readonly needs: PasswordsNeeds) {}

  /** Answers the token that opens the box. */
  unlock = async (password: string): Promise<string> => {
    const { isCorrect, safeToken, failRetryCount } = await this.verify(password);
    if (isCorrect) return safeToken;
    const message =
      failRetryCount === undefined
        ? translate('密码错误')
        : translate('密码错误，还有 {{failRetryCount}} 次机会', { failRetryCount });
    throw new SafeBoxError({ code: 'safeBox/password_incorrect', message });
  };

  /** The `safeKey` stands for the password, for a while, when the recovery is changed. */
  verify = (password: string) =>
    this.withSeal(async seal => {
      const safeKey = await seal(password);
      return { ...(await this.needs.api.verifyPassword(safeKey)), safeKey };
    }).catch(failingPlainly('verify_failed', '密码验证失败'));

  set = (password: string, strategy?: SafeStrategy) =>
    this.withSeal(async seal =>
      this.needs.api.setPassword({ safeKey: await seal(password), strategy }),
    ).catch(failingPlainly('setup_password_failed', '设置密码失败'));

  /** For an owner who has forgotten it; the strategy is the proof. */
  reset = async (password: string, strategy: SafeStrategy): Promise<void> => {
    await this.withSeal(async seal =>
      this.needs.api.setPassword({ safeKey: await seal(password), strategy, isReset: true }),
    )
      .catch(this.unlessValid(password))
      .catch(failingPlainly('reset_password_failed', '重置密码失败'));
  };

  modify = (oldPassword: string, newPassword: string): Promise<void> =>
    this.withSeal(async seal =>
      this.needs.api.modifyPassword(await seal(oldPassword), await seal(newPassword)),
    )
      .catch(this.unlessValid(newPassword))
      .catch(failingPlainly('modify_password_failed', '修改密码失败'));

  getStrategy = () =>
    this.needs.api.getSafeStrategy().catch(failingPlainly('get_strategy_failed', '获取安全策略失败'));

  setStrategy = (safeKey: string, strategy: SafeStrategy): Promise<void> =>
    this.needs.api
      .setSafeStrategy(safeKey, strategy)
      .catch(failingPlainly('set_strategy_failed', '密保方式设置失败'));

  getQuestions = (which: 'all' | 'chosen' = 'all') => this.needs.api.getSafeQuestions(which);

  verifyAnswers = (answers: readonly SafeAnswer[]) =>
    this.needs.api
      .verifySafeQuestion(answers)
      .catch(failingPlainly('verify_question_failed', '密保问题校验失败'));

  /** For a reset it goes only to where the owner has set it before. */
  sendCode = (target: SafeCodeTarget, isReset?: boolean): Promise<void> =>
    this.needs.api
      .sendVerifyCode(target, isReset)
      .catch(failingPlainly('send_verify_code_failed', '验证码发送失败'));

  /** Answers a signature that takes the code's place when the password is reset. */
  checkCode = (target: SafeCodeTarget, code: string): Promise<string> =>
    this.needs.api
      .checkVerifyCode(target, code)
      .catch(failingPlainly('check_verify_code_failed', '验证码校验失败'));

  /** When only the answer got lost, the new password counts, and its owner must not go on with the old one. */
  private unlessValid(password: string) {
    return async (error: unknown): Promise<void> => {
      const isValid =
        error instanceof ApiError && (await this.verify(password).catch(() => undefined))?.isCorrect;
      if (!isValid) throw error;
    };
  }

  private async withSeal<Answer>(
    work: (seal: (password: string) => Promise<string>) => Promise<Answer>,
  ): Promise<Answer> {
    const [publicKey, uid = ''] = await Promise.all([this.needs.api.getPublicKey(), this.needs.getUid()]);
    const now = Date.now();
    return work(password => sealPassword(password, { publicKey, uid, now })).catch(failingByClock);
  }
}
