import type { CloudRequest } from '../CloudRequest';
import { isEnglish } from './signInTexts';

const english = {
  Harbel: 'Harbel',
  '本机云正在运行。': 'The local cloud is running.',
  'Harbel 服务协议': 'Harbel Terms of Service',
  '本机云只在这台电脑上运行，仅供开发和体验。文件保存在本机的数据文件夹中，由您自己保管。':
    'The local cloud runs on this computer alone, for development and for trying things out. Your files lie in its data folder, and you look after them yourself.',
  'Harbel 隐私条款': 'Harbel Privacy Policy',
  '本机云不向外发送任何数据。账号、文件和反馈只保存在这台电脑上，删除数据文件夹即全部清除。':
    'The local cloud sends no data anywhere. Accounts, files and feedback are kept on this computer only, and go with its data folder.',
  会员服务协议: 'Membership Agreement',
  '本机云的会员不收费，随时可以开通或结束。':
    'Memberships of the local cloud are free. Begin or end one whenever you like.',
  个人信息收集清单: 'Personal Information Collection List',
  '本机云保存您的账号、文件和反馈，仅此而已。':
    'The local cloud keeps your account, your files and your feedback, and nothing else.',
  第三方信息共享清单: 'Third-Party Information Sharing List',
  '本机云不与任何人共享数据。': 'The local cloud shares no data with anybody.',
  授权管理: 'Authorizations',
  '没有已授权的第三方应用与设备。': 'No third-party apps or devices are authorized.',
  '下载 Harbel': 'Download Harbel',
  '在存有 Harbel 源代码的 Linux 电脑上，打开该文件夹并运行 npm start。它会安装所需组件，然后打开客户端。需要 Node.js 20 或更高版本和 Chromium。':
    'On a Linux computer that has the source of Harbel, run npm start in its folder. That installs what is missing and opens the client. You need Node.js 20 or newer, and Chromium.',
  '下载 HarbelApp': 'Download HarbelApp',
  '本机云不提供手机应用。': 'The local cloud has no app for phones.',
  我的申诉: 'My Appeals',
  '没有申诉记录。': 'There are no appeals.',
  问卷调研: 'Survey',
  '目前没有进行中的问卷。': 'There is no survey at the moment.',
  帮助与反馈: 'Help & Feedback',
  '请通过反馈页面联系我们。': 'Please write to us on the feedback page.',
  请描述您遇到的问题或建议: 'Describe your problem or suggestion',
  发送: 'Send',
  '网络异常，请稍后重试': 'Network error. Please try again later.',
  已发送: 'Sent',
  '感谢您的反馈。': 'Thank you for your feedback.',
  会员中心: 'Membership Center',
  会员特权: 'Member Benefits',
  存储空间: 'Storage',
  未开通会员: 'Not a member',
  Harbel会员: 'Harbel VIP',
  Harbel超级会员: 'Harbel SVIP',
  '开通超级会员（一年）': 'Get SVIP (one year)',
  '开通会员（一年）': 'Get VIP (one year)',
  结束会员: 'End the membership',
  '增加 100 GB 空间': 'Add 100 GB of space',
  清理存储空间: 'Free Up Storage',
  永久删除所选文件: 'Delete the Selected Files for Good',
  解冻账号: 'Unfreeze Your Account',
  开通超级会员并解冻: 'Get SVIP and Unfreeze',
  账号已冻结: 'The account is frozen',
  账号状态正常: 'The account is in order',
  会员活动: 'Member Event',
  账号冻结与数据清理规则: 'Account Freeze and Data Cleanup Rules',
  '账号的文件超出存储空间时，先有一段清理期。清理期结束后账号会被冻结；冻结超过 30 天，账号会被重置，数据会被清理。购买空间或清理文件后即恢复正常。':
    'An account with more files than room first has some days to clean up. After that it is frozen. After 30 more days it is reset, and its data is cleared. Buy storage or free some up, and all is well again.',
  正文: 'Text',
  '这份文档刚被修改过，现在的正文在下面。再次保存会以您的正文替换它。':
    'Somebody has just changed this document: its text is below. If you save again, yours takes its place.',
  '网络不通，正文尚未保存。请稍后再保存。': 'No connection: your text is not saved yet. Save it again later.',
  无法保存: 'Not saved',
  '无法保存：这份文档已被删除，或不再对您开放。请复制您的正文，以免丢失。':
    'Not saved: this document was deleted, or is no longer open to you. Copy your text, or it will be lost.',
  保存: 'Save',
};

export type SiteText = keyof typeof english;

/** The site's other pages follow the language of the client or browser, too. */
export function siteTexts(request: CloudRequest) {
  const speaksEnglish = isEnglish(request);
  return {
    lang: speaksEnglish ? 'en-US' : 'zh-CN',
    text: (text: SiteText) => (speaksEnglish ? english[text] : text),
  };
}
