import DOMPurify from 'dompurify';

/** No relative addresses: in a page that is a file itself they would name local files. */
const safeUrlPattern = /^(https?:|mailto:|tel:|#|data:image\/(png|jpe?g|gif|webp|bmp|avif)[;,])/i;

export const isSafeAddress = (address: string): boolean => safeUrlPattern.test(address.trim());

/** Formats of the note editor, and what code highlighting adds. */
const allowedClassPattern = /^(ql-|hljs(-|$)|language-)/;

/** Beyond the sanitiser's own rules: no styles for the whole page, no forms, no addresses that the hook can't see. */
const rules = {
  USE_PROFILES: { html: true },
  FORBID_TAGS: ['style', 'form'],
  FORBID_ATTR: ['srcset', 'poster', 'background'],
};

let installed = false;

/** Adds the client's own rules to the sanitiser, once a page. */
function installSanitizeHook(): void {
  if (installed) return;
  installed = true;
  DOMPurify.addHook('afterSanitizeAttributes', element => {
    for (const name of ['href', 'src']) {
      const address = element.getAttribute(name);
      // It takes the scheme of its page, and this page is a file.
      if (address?.trimStart().startsWith('//')) element.setAttribute(name, `https:${address.trim()}`);
      else if (address && !isSafeAddress(address)) element.removeAttribute(name);
    }
    if (element.localName === 'a' && element.getAttribute('href')) {
      element.setAttribute('target', '_blank');
      element.setAttribute('rel', 'noopener noreferrer');
    }
    const classes = [...element.classList].filter(name => allowedClassPattern.test(name));
    if (classes.length) element.className = classes.join(' ');
    else element.removeAttribute('class');
  });
}

/** Makes HTML from a note fit to be shown in the page. */
export function sanitizeHtml(html: string): string {
  installSanitizeHook();
  return DOMPurify.sanitize(html, rules);
}
