import { currentLanguage } from '../foundation/i18n/i18n';

/** A text of the gallery itself, which no user sees and the catalogue needn't hold. */
export const sample = (chinese: string, english: string): string =>
  currentLanguage() === 'en-US' ? english : chinese;

export const longName =
  '第四季度经营分析与二〇二七年度全渠道预算执行情况说明（董事会审议修订稿_最终版_含附件）.docx';
export const longLabel = 'Synchronise everything in this folder with all of my other devices';

export const photo = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 96 96"><path fill="#efb98e" d="M0 0h96v96H0z"/><circle cx="48" cy="50" r="10" fill="#fbeccb"/><path fill="#7f5266" d="M0 58h96v38H0z"/></svg>',
)}`;
