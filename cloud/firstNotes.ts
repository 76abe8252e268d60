import { readFileSync } from 'node:fs';
import path from 'node:path';
import { markdownNoteType } from '../common/wire/harbelNote';
import { seedFolder } from './ownFolders';
import type { Account } from './store/AccountTable';
import type { Store } from './store/Store';

interface FirstNote {
  group: string;
  title: string;
  body: string;
  type?: number;
}

const hour = 60 * 60 * 1000;

/** Forty notes of all kinds, the first ones changed last, and three deleted ones. */
export function addFirstNotes({ uid }: Account, { notes, noteGroups, activity, clock }: Store): void {
  const groups = new Map(noteGroups.of(uid).map(({ name, id }) => [name, id]));
  for (const name of ['读书会', '航海', '图书角']) groups.set(name, noteGroups.add(uid, name).id);
  const now = clock.now();
  const add = ({ group, title, body, type = 2 }: FirstNote, time: number) =>
    notes.add(uid, type, { title, body, group: groups.get(group)! }, time).id;

  for (const note of linesOf(deleted)) notes.remove(uid, add(note, now));
  const ids = [...special(), ...linesOf(written)].map((note, at) => add(note, now - (2 + at * 31) * hour));
  for (const [at, action, source] of [
    [4, 'create', 'pc'],
    [2, 'share', 'web'],
    [1, 'edit', 'android'],
    [0, 'edit', 'pc'],
  ] as const) {
    activity.recordNote(uid, action, source, ids[at]!, now - (2 + at * 31) * hour);
  }
}

/** Group, title and lines. */
const linesOf = (text: string): FirstNote[] =>
  text
    .trim()
    .split('\n')
    .map(line => {
      const [group = '', ...lines] = line.split('|');
      return { group, title: lines[0]!, body: lines.map(line => `<p>${line}</p>`).join('') };
    });

const deleted = `
未分组|买菜|牛腩、番茄、两个洋葱
读书会|旧书单|已经抄进新的书单。
图书角|钥匙放在哪里|换了锁，这条作废。`;

const written = `
未分组|周末|上午修自行车，下午去码头。
未分组|给妈妈打电话|问她那本菜谱还在不在。
未分组|番茄炖牛腩|牛腩先焯水。|番茄一半早放，一半出锅前放。
未分组|想去的地方|北边的灯塔|有风车的那个岛
未分组|收音机修好了|原来是电池装反了。
未分组|体检|空腹，带上去年的体检单。
未分组|阳台的薄荷|每两天浇一次水，别晒中午的太阳。
读书会|《航海日志》第一章|船长每天只写三行：风、船、人。|第三天他没有写风。
读书会|《航海日志》第二章|高远认为大副在说谎。林晓不同意。
读书会|七月的问题|如果只能带一本书上船，带哪一本？
读书会|八月：海边的植物|请沈渔带标本来。
读书会|谁来主持|七月陈舟，八月林晓，九月抽签。
读书会|读得太慢怎么办|不用读完也可以来。
读书会|想读的诗集|字大一点，能在船上读的。
读书会|上次没说完的|结尾到底是不是梦？
航海|缆绳的系法|先绕两圈，再打活结。|解的时候只拉短的一头。
航海|潮汐|农历初三和十八潮水最高。
航海|出海前检查|救生衣四件|淡水十升|电台充满电
航海|风向|早上西北风三级，中午转南风。
航海|船漆|蓝色还剩半桶，白色要再买。
航海|看见海豚|两只，在灯塔以东，六点十分。
航海|锚地|北湾水深四米，泥底，抓得牢。
航海|晕船|看远处，别看书。
图书角|开门时间|周二到周日，九点到五点。
图书角|还书箱|雨天搬到屋檐下。
图书角|捐来的书|四十二本，其中六本重复。|重复的送给学校。
图书角|靠窗的座位|下午太晒，要加窗帘。
图书角|志愿者|新来的两位周六上午可以。
图书角|屋顶|北面先修，南面等开春。
图书角|猫|它叫三点，因为三点来。
图书角|孩子们喜欢的|会翻开的、会发声的、有鲸鱼的。`;

/** A note for each way in which clients have written them. */
function special(): FirstNote[] {
  const picture = `data:image/jpeg;base64,${readFileSync(path.join(seedFolder, '50.jpg')).toString('base64')}`;
  const paragraph = '潮水退下去以后，石头上留着一层盐。我们沿着盐线走，谁也不说话。';
  return [
    {
      group: '图书角',
      title: '开放日要准备的',
      body: `<p>开放日要准备的</p><p><strong>粗体</strong>、<em>斜体</em>、<u>下划线</u>、<s>删除线</s>、<a href="https://example.com/open?day=1&amp;lang=zh" rel="noopener noreferrer" target="_blank">链接</a></p><p><span class="ql-size-small">小字</span>、<span class="ql-size-large">大字</span>、<span class="ql-size-huge">特大字</span>、<span style="color: rgb(230, 0, 0);">红字</span>、<span style="background-color: rgb(255, 255, 0);">黄底</span></p><ul><li data-list="checked">借二十把椅子</li><li data-list="unchecked">买茶叶</li></ul><ol><li data-list="ordered">九点开门</li><li data-list="ordered" class="ql-indent-1">先请老读者进来</li><li data-list="ordered">十点讲故事</li></ol><ul><li data-list="bullet">雨天改在二楼</li></ul><p class="ql-align-center">居中的一行</p><p class="ql-align-right">陈舟</p><p><img src="${picture}"></p>`,
    },
    {
      group: '航海',
      title: '帆船各部分',
      type: markdownNoteType,
      body: [
        '# 帆船各部分',
        '',
        '| 名称 | 在哪里 |',
        '| --- | --- |',
        '| 主帆 | 桅杆后面 |',
        '| 舵 | 船尾 |',
        '',
        '- [x] 认识桅杆',
        '- [ ] 学会**掌舵**',
        '',
        '```',
        '风 + 帆 = 船',
        '```',
        '',
      ].join('\r\n'),
    },
    {
      group: '未分组',
      title: '手机上记的',
      body: '<h1>手机上记的</h1><div>船票：<a href="https://example.com/boat">example.com/boat</a></div><div><br></div><table><tbody><tr><th>班次</th><th>开船</th></tr><tr><td>早班</td><td>7:40</td></tr><tr><td>晚班</td><td>18:15</td></tr></tbody></table><div><font color="#0f5855">带上雨衣</font></div>',
    },
    {
      group: '读书会',
      title: '书单',
      body: '<p>书单</p><ul><li>航海日志</li><li class="ql-indent-1">先读前三章</li><li>海边的植物</li></ul><ol><li>投票</li><li>买书</li></ol><ul data-checked="true"><li>通知大家</li></ul><ul data-checked="false"><li>订座位</li></ul>',
    },
    {
      group: '未分组',
      title: '网页剪藏',
      body: '<h2 style="position: fixed; top: 0; left: 0; right: 0; background: gold;">网页剪藏</h2><script>document.title = "note"; alert("note")</script><p onclick="alert(1)">灯塔建于 1908 年。<a href="javascript:alert(2)">更多</a></p><blockquote>灯光每九秒闪一次。</blockquote><p><img src="https://example.com/lighthouse.jpg" alt="灯塔"><img src="x" onerror="alert(3)"></p>',
    },
    { group: '未分组', title: '无标题笔记', body: '' },
    {
      group: '航海',
      title: '很长的一篇',
      body: `<p>很长的一篇</p>${`<p>${paragraph.repeat(10)}</p>`.repeat(Math.ceil(150_000 / paragraph.length / 10))}`,
    },
    {
      group: '图书角',
      title: '网站',
      type: markdownNoteType,
      body: '# 网站\n\n首页只放三样东西：\n\n1. 今天开不开门\n2. 新到的书\n3. 下一次活动\n\n> 字要大。\n\n[旧网站](https://example.com)\n',
    },
    {
      group: '读书会',
      title: '给新朋友的一封信 ✉️',
      body: '<p>给新朋友的一封信 ✉️</p><p>欢迎你来。书不用买，图书角都有。</p><p>R&amp;D 小组的朋友也常来，别怕听不懂。</p>',
    },
  ];
}
