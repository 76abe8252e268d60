import { currentLanguage } from '../foundation/i18n/i18n';

/** A text of the gallery itself, which no user sees and the catalogue needn't hold. */
export const sample = (chinese: string, english: string): string =>
  currentLanguage() === 'en-US' ? english : chinese;

export const longName =
  '第四季度经营分析与二〇二七年度全渠道预算执行情况说明（董事会审议修订稿_最终版_含附件）.docx';
export const longLabel = 'Synchronise everything in this folder with all of my other devices';
