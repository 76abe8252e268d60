import type { UiText } from './uiTexts';

/** The few texts whose Chinese form isn't the key itself. */
export const chineseTexts = {
  '星期日(简)': '日',
  '星期一(简)': '一',
  '星期二(简)': '二',
  '星期三(简)': '三',
  '星期四(简)': '四',
  '星期五(简)': '五',
  '星期六(简)': '六',
  '时间(钟点)': '时间',
  '图片(类型)': '图片',
  '视频(类型)': '视频',
  '文档(类型)': '文档',
  '表格(类型)': '表格',
  '笔记(类型)': '笔记',
  '请点击右上角的&quot;新建笔记&quot;按钮添加': '请点击右上角的"新建笔记"按钮添加',
} satisfies Partial<Record<UiText, string>>;
