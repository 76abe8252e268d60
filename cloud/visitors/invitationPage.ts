/*
 * Shows the invitation to a share group and lets an account join it. Somebody signed out follows
 * the link to `/join`, signs in, is sent back to the invitation and presses the button there,
 * which posts to the same `/join`. Membership changes by that post alone, never by opening an
 * address.
 */
import { escapeHtml } from '../../common/escapeHtml';
import type { Cloud } from '../Cloud';
import type { CloudRequest } from '../CloudRequest';
import { type Answer, redirect } from '../route';
import { signedIn } from '../signedIn';
import type { Share } from '../store/ShareTable';
import { signInFirst } from '../web/page';
import { clientLinks, drawing, gone, nameMarkup, visitorPage } from './visitorPage';
import { visitorTexts } from './visitorTexts';

/** Tells of the group as little as people need who think about joining it. */
export function showInvitation(share: Share, request: CloudRequest, cloud: Cloud): Answer {
  const texts = visitorTexts(request);
  const { say } = texts;
  const { groups, shareGroups, accounts } = cloud.store;
  const group = shareGroups.invitedTo(share);
  // The share can outlast its group as an address, and then there is nothing to join.
  if (!group) return gone(texts);
  const account = signedIn(request, cloud);
  const members = groups.members(group.key);
  const isMember = account && members.includes(account.uid);
  const join = `/s/${share.key}/join`;
  // Members get a link into the client, other accounts the form that joins, and visitors without
  // an account the link to sign in.
  const way = isMember
    ? clientLinks(texts, 'harbel://action/recentfeeds', say('打开客户端'))
    : account
      ? `<form method="post" action="${join}"><button class="main">${say('加入共享组')}</button></form>`
      : `<a class="main" href="${join}">${say('登录并加入')}</a>`;
  // Plain text up to here: `say` doesn't escape the nickname, so both parts are escaped when they
  // are put into the body.
  const about = [
    say('{{name}}邀请您加入共享组', { name: texts.name(accounts.get(share.uid)!.info.nick_name) }),
    say('{{count}} 名成员', { count: String(members.length) }),
  ];
  return visitorPage(texts, {
    title: group.name,
    body: `<div class="head">${drawing('folder-shared')}<div><h1>${nameMarkup(group.name)}</h1>
<p>${about.map(escapeHtml).join(' · ')}</p>
${isMember ? `<p role="status">${say('您已加入，可以在客户端的共享组中查看')}</p>` : ''}</div>${way}</div>`,
  });
}

/** People sign in first, and then see once more what they join. */
export function signInToJoin(share: Share, request: CloudRequest, cloud: Cloud): Answer {
  return signedIn(request, cloud) ? redirect(`/s/${share.key}`) : signInFirst(request, cloud);
}

export function join(share: Share, request: CloudRequest, cloud: Cloud): Answer {
  const { shareGroups } = cloud.store;
  if (!shareGroups.invitedTo(share)) return gone(visitorTexts(request));
  const account = signedIn(request, cloud);
  // The visitor may have signed out since the page was shown; the address opened by GET asks them
  // to sign in.
  if (!account) return redirect(`/s/${share.key}/join`);
  shareGroups.join(account.uid, share);
  // The invitation is read afresh and now finds a member; reloading it doesn't post the form
  // again.
  return redirect(`/s/${share.key}`);
}
