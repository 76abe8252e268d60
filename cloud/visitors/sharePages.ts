/*
 * Leads each request under `/s/` to its answer: the first part of the address names the share, the
 * rest the action. The code is checked here, because the pages behind don't ask for it. `tryCode`
 * answers a right code with a cookie, which `isOpen` accepts on later requests, and sends a wrong
 * one to `/code?refused=`, where the form is shown with the reason.
 */
import type { Cloud } from '../Cloud';
import type { CloudRequest } from '../CloudRequest';
import { type Answer, type Route, redirect } from '../route';
import type { Share } from '../store/ShareTable';
import { openInClient, sendFile, showFiles } from './filesPage';
import { join, showInvitation, signInToJoin } from './invitationPage';
import { sendNote, showNote } from './notePage';
import { gone, visitorPage } from './visitorPage';
import { type VisitorTexts, visitorTexts } from './visitorTexts';

const cookieName = 'harbel_share';

interface Question {
  status: number;
  /** Why it is asked again. */
  text?: Parameters<VisitorTexts['say']>[0];
}

/**
 * `tryCode` passes the result of `codes.check` on in the address, and it is looked up here. For a
 * result without an entry the form would appear with no reason given.
 */
const refusals = new Map<string | null, Question>([
  ['wrong', { status: 403, text: '提取码有误，请重新输入' }],
  ['too many', { status: 429, text: '错误次数过多，请一分钟后再试' }],
]);

/** What people see who have been given a share link. They need no account. */
export const sharePageRoutes = (cloud: Cloud, host: string): Route[] => [
  { host, method: 'GET', path: '/s/*', run: request => visit(request, cloud) },
  { host, method: 'POST', path: '/s/*', run: request => enter(request, cloud) },
];

/** The share that the address names, and what is asked of it. */
function read(request: CloudRequest, { store }: Cloud) {
  // `/s/abc/note/text` gives the key `abc` and the action `note/text`; `/s/abc` gives an empty
  // action.
  const [key = '', ...action] = request.after('/s/').split('/');
  return { share: store.shares.get(key), action: action.join('/') };
}

function visit(request: CloudRequest, cloud: Cloud): Answer | Promise<Answer> {
  const texts = visitorTexts(request);
  const { share, action } = read(request, cloud);
  if (!share) return gone(texts);
  const code = request.query.get('pwd');
  // A link may bring the code along. It is tried before anything else, whatever the action, and
  // the visitor lands on the share's first page.
  if (code !== null) return tryCode(share, code, cloud);
  const isOpenNow = isOpen(share, request, cloud);
  if (action === 'code') {
    // The address just picks a text from the map and can't bring its own. With an unknown reason,
    // or once the share is open, the form's address leads to the share.
    const refusal = refusals.get(request.query.get('refused'));
    return refusal && !isOpenNow ? askCode(share, texts, refusal) : redirect(`/s/${share.key}`);
  }
  // Whoever fetches a file must not take the form for its content, so that request fails by its
  // status.
  if (!isOpenNow) return askCode(share, texts, { status: action === 'file' ? 403 : 200 });
  const answers = share.is_invitation
    ? { '': showInvitation, join: signInToJoin }
    : { '': showFiles, file: sendFile, client: openInClient, note: showNote, 'note/text': sendNote };
  // A map finds the listed actions and nothing else; on a plain object, `constructor` in the
  // address would find an inherited function.
  const answer = new Map(Object.entries(answers)).get(action);
  return answer ? answer(share, request, cloud) : gone(texts);
}

async function enter(request: CloudRequest, cloud: Cloud): Promise<Answer> {
  const texts = visitorTexts(request);
  const code = (await request.form()).get('pwd') ?? '';
  const { share, action } = read(request, cloud);
  if (share && action === 'code') return tryCode(share, code.trim(), cloud);
  // Posting needs the same open share as looking does, or the code could be passed by.
  const isJoin = share?.is_invitation && action === 'join' && isOpen(share, request, cloud);
  return isJoin ? join(share, request, cloud) : gone(texts);
}

/** Of which the visitor's cookie is made, so that it is good until the code is changed. */
const proofOf = ({ key, edition, pwd }: Share) => `${key} ${edition} ${pwd}`;

const isOpen = (share: Share, { cookies }: CloudRequest, { links }: Cloud) =>
  !share.pwd || links.isCookieOf(proofOf(share), cookies.get(cookieName));

/**
 * The page that follows has a clean address, which tells nobody the code. Browsers can go back to it without sending the
 * form again.
 */
function tryCode(share: Share, code: string, cloud: Cloud): Answer {
  const path = `/s/${share.key}`;
  const result = cloud.codes.check(share, code);
  const isRight = result === 'right';
  const proof = isRight && cloud.links.cookieOf(proofOf(share));
  // The cookie has one name for all shares, and its path keeps them apart: the browser sends it
  // for this share's addresses, and one for another share doesn't replace it. After a wrong code
  // `proof` is false and no cookie is set.
  return redirect(isRight ? path : `${path}/code?refused=${encodeURIComponent(result)}`, {
    'referrer-policy': 'no-referrer',
    ...(proof && { 'set-cookie': `${cookieName}=${proof}; Path=${path}; HttpOnly; SameSite=Lax` }),
  });
}

function askCode({ key }: Share, texts: VisitorTexts, { status, text }: Question): Answer {
  // Without a text this is empty, and `&&` hands the empty string on, so neither the alert nor the
  // attributes that point to it are written.
  const error = text ? texts.say(text) : '';
  return visitorPage(texts, {
    title: 'Harbel',
    status,
    body: `<form method="post" action="/s/${key}/code">
<h1><label for="pwd">${texts.say('请输入提取码')}</label></h1>
<div class="row"><input id="pwd" name="pwd" required autofocus maxlength="8" autocomplete="off" autocapitalize="none"
  spellcheck="false"${error && ' aria-invalid="true" aria-describedby="error"'}>
<button class="main">${texts.say('查看')}</button></div>
${error && `<p id="error" role="alert">${error}</p>`}</form>`,
  });
}
