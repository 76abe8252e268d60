/*
 * Shows a shared note in two answers: `showNote` makes the page with the head, and its frame asks
 * `sendNote` for the text. Both find the note through `sharedNote`, so an id that isn't in the
 * share ends at `gone`. The text goes out as markup, unescaped, and the policy sent with it keeps
 * its scripts from running, since the sandbox doesn't allow them.
 */
import { readFile } from 'node:fs/promises';
import path from 'node:path';
import { marked } from 'marked';
import { escapeHtml } from '../../common/escapeHtml';
import { markdownNoteType } from '../../common/wire/harbelNote';
import type { Cloud } from '../Cloud';
import type { CloudRequest } from '../CloudRequest';
import { lookFolder } from '../ownFolders';
import { type Answer, html } from '../route';
import type { Note } from '../store/NoteTable';
import type { Share } from '../store/ShareTable';
import { breadcrumb, shareHead } from './shareHead';
import { gone, visitorPage } from './visitorPage';
import { visitorTexts } from './visitorTexts';

/** Whatever somebody has written or clipped into a note, nothing in it acts in the visitor's name. */
const policy = [
  // Pages that its links open are like any others.
  'sandbox allow-popups allow-popups-to-escape-sandbox',
  "default-src 'none'",
  'img-src data: http: https:',
  "style-src 'unsafe-inline'",
].join('; ');

/** The only thing that was shared. */
export function soleNote(share: Share, { shares }: Cloud['store']): string | undefined {
  const notes = shares.notes(share);
  return notes.length === 1 && !shares.nodes(share).length ? notes[0] : undefined;
}

/**
 * The id may come from the address, so it has to be among the share's notes before the note is
 * loaded.
 */
function sharedNote(share: Share, id: string | null, { shares, notes }: Cloud['store']): Note | undefined {
  return id !== null && shares.notes(share).includes(id) ? notes.get(share.uid, id) : undefined;
}

/**
 * `showFiles` hands over the id of a sole note, because the share's bare address has none.
 */
export function showNote(
  share: Share,
  request: CloudRequest,
  cloud: Cloud,
  id = request.query.get('id'),
): Answer {
  const texts = visitorTexts(request);
  const note = sharedNote(share, id, cloud.store);
  if (!note) return gone(texts);
  // A sole note is itself the first page, so a breadcrumb would lead back to the same place.
  const isAlone = soleNote(share, cloud.store) !== undefined;
  return visitorPage(texts, {
    title: note.title,
    scripts: ['ownTime.js'],
    body: `${shareHead(share, request, cloud)}
${isAlone ? '' : breadcrumb(share, [{ key: note.id, name: note.title }], texts)}
<iframe title="${texts.say('笔记')}" src="/s/${share.key}/note/text?id=${note.id}"></iframe>`,
  });
}

/** What stands in the frame. */
export async function sendNote(share: Share, request: CloudRequest, { store }: Cloud): Promise<Answer> {
  const note = sharedNote(share, request.query.get('id'), store);
  if (!note) return gone(visitorTexts(request));
  // Written into the page itself, because the policy lets no stylesheet be loaded, just inline
  // styles.
  const styles = ['tokens.css', 'noteText.css'].map(name => readFile(path.join(lookFolder, name), 'utf8'));
  const isMarkdown = note.type === markdownNoteType;
  const body = store.notes.body(note.id)!;
  // The base target opens links in a new window, for which the sandbox needs `allow-popups`. The
  // title is escaped, unlike the body, which is markup already or becomes it through `marked`.
  return html(
    `<!doctype html>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<base target="_blank">
<title>${escapeHtml(note.title)}</title>
<style>${(await Promise.all(styles)).join('')}body { margin: 0; }</style>
<div class="note-text${isMarkdown ? ' note-text--markdown' : ''}" data-theme="light">
${isMarkdown ? marked.parse(body, { async: false }) : body}
</div>`,
    { 'content-security-policy': policy, 'referrer-policy': 'no-referrer' },
  );
}
