import { translate } from '../../foundation/i18n/i18n';

const shortest = 6;

interface NewPassword {
  password: string;
  repeated: string;
}

/** Why this can't become the first password; empty when it can. */
export function passwordProblem({ password, repeated }: NewPassword): string {
  if (!password) return translate('请输入密码');
  if (password.length < shortest) return translate('密码长度不能少于6位');
  return password === repeated ? '' : translate('两次输入的密码不一致');
}

/** Why it can't take the place of the current one, if that is known. */
export function changeProblem({ password, repeated }: NewPassword, current?: string): string {
  if (!password) return translate('请输入新密码');
  if (password.length < shortest) return translate('新密码长度不能少于6位');
  if (password === current) return translate('新密码不能与当前密码相同');
  return password === repeated ? '' : translate('两次输入的新密码不一致');
}
