const signs: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' };

/** A text from outside, for a place in markup. */
export const escapeHtml = (text: string) => text.replace(/[&<>"']/g, sign => signs[sign]!);
