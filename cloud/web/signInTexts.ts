import type { CloudRequest } from '../CloudRequest';

const english = {
  请先登录: 'Please sign in',
  登录: 'Sign in',
  Tolvo登录: 'Sign in with Tolvo',
  Yelk登录: 'Sign in with Yelk',
  或选择本机云上的账号: 'Or choose an account of the local cloud',
  '已拒绝登录，可以重新选择账号': 'Refused. You can choose again',
  新建账号: 'New Account',
  拒绝: 'Refuse',
  演示账号: 'Demo Account',
  普通账号: 'Ordinary Account',
};

type Text = keyof typeof english;

/** Whether a person's browser prefers English to Chinese. */
export const isEnglish = ({ headers }: CloudRequest): boolean =>
  /\b(en|zh)\b/.exec(headers['accept-language'] ?? '')?.[1] === 'en';

/** The sign-in pages are the first that a person sees, and follow the language of the client. */
export function signInTexts(request: CloudRequest) {
  const speaksEnglish = isEnglish(request);
  return {
    lang: speaksEnglish ? 'en-US' : 'zh-CN',
    text: (text: Text) => (speaksEnglish ? english[text] : text),
    /** Names are the users' own, but for those that the cloud gave. */
    name: (name: string) =>
      speaksEnglish ? (english[name as Text] ?? name.replace(/^新用户(?=\d+$)/, 'New User ')) : name,
  };
}
