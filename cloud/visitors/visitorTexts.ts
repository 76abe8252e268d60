/*
 * Gives the visitor pages their texts in Chinese or English. A page calls `visitorTexts` once with
 * its request and hands the result on to the helpers that build its markup, so that one page keeps
 * to one language. The Chinese sentence is its own key, and just the English has to be looked up.
 */
import { withoutTurns } from '../../common/withoutTurns';
import type { CloudRequest } from '../CloudRequest';
import { isEnglish, signInTexts } from '../web/signInTexts';

/**
 * A key is also what Chinese readers see: whoever rewords it changes the page, and has to change
 * the calls of `say` with it. Placeholders need the same name on both sides.
 */
const english = {
  请输入提取码: 'Enter the extraction code',
  查看: 'View',
  '提取码有误，请重新输入': 'Incorrect extraction code. Please enter it again.',
  '错误次数过多，请一分钟后再试': 'Too many incorrect codes. Please try again in a minute.',
  分享链接已失效: 'This share link is no longer valid',
  '链接可能已被取消或已过期，请联系分享者重新分享。':
    'It may have been cancelled or have expired. Ask the person who shared it for a new link.',
  '{{name}}的分享': 'Shared by {{name}}',
  永久有效: 'No end date',
  '{{time}} 前有效': 'Available until {{time}}',
  在客户端下载: 'Download in the client',
  '没有客户端？在此获取': 'No client? Get it here',
  下载: 'Download',
  上一页: 'Previous page',
  下一页: 'Next page',
  位置: 'Location',
  笔记: 'Note',
  这里没有文件: 'There are no files here',
  '{{name}}邀请您加入共享组': '{{name}} invites you to a share group',
  '{{count}} 名成员': 'Members: {{count}}',
  加入共享组: 'Join the group',
  登录并加入: 'Sign in to join',
  '您已加入，可以在客户端的共享组中查看':
    'You are a member. In the client, the group is under Shared Groups.',
  打开客户端: 'Open the client',
  '发送文件到“{{folder}}”': 'Send files to “{{folder}}”',
  '由{{name}}收集': 'Collected by {{name}}',
  长期收集: 'No deadline',
  '{{time}} 截止': 'Open until {{time}}',
  选择文件: 'Choose files',
  '或把文件、文件夹拖到这里': 'or drop files or folders here',
  不再接收文件: 'No more files are accepted',
  '收集已停止或已过截止时间，请联系收集者。':
    'The collection was stopped or its deadline has passed. Ask the person who collects.',
  '本机云代替空间显示这些内容，没有发布':
    'The local cloud shows this in place of the space. Nothing was posted.',
  收集链接无效: 'This link is not valid',
  '请检查链接是否完整。': 'Check whether the address is complete.',
};

/**
 * With this type a text that has no English entry doesn't compile.
 */
type Text = keyof typeof english;

export type VisitorTexts = ReturnType<typeof visitorTexts>;

/** Visitors read these pages in the language of their browser. */
export function visitorTexts(request: CloudRequest) {
  const lang = isEnglish(request) ? 'en' : 'zh-CN';
  // No zone is given, so the server's own is used, and its name is shown with the time.
  const time = new Intl.DateTimeFormat(lang, {
    year: 'numeric',
    month: 'long',
    day: 'numeric',
    hour: 'numeric',
    minute: '2-digit',
    timeZoneName: 'short',
  });
  // None of these functions uses `this`, so callers may take `say` out alone. With a count of 3,
  // '{{count}} 名成员' becomes 'Members: 3' or '3 名成员'; a value that wasn't given leaves nothing.
  return {
    lang,
    /** Markup; ownTime.js puts it into the visitor's zone. */
    time: (value: number) => `<time datetime="${new Date(value).toISOString()}">${time.format(value)}</time>`,
    // Still plain text, to be escaped by whoever puts it into markup.
    name: (nickname: string) => withoutTurns(signInTexts(request).name(nickname)),
    /** What is put into a text isn't escaped. */
    say: (text: Text, values: Record<string, string> = {}) =>
      (lang === 'en' ? english[text] : text).replace(/{{(\w+)}}/g, (_, name: string) => values[name] ?? ''),
  };
}
