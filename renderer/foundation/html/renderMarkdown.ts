import { marked } from 'marked';
import { sanitizeHtml } from './sanitizeHtml';

/** The HTML of a markdown note, fit to be shown. */
export const renderMarkdown = (markdown: string): string =>
  sanitizeHtml(marked.parse(markdown, { async: false }));
