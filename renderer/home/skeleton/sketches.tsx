import { translate, translateRuntimeText } from '../../foundation/i18n/i18n';
import type { UiText } from '../../foundation/i18n/uiTexts';
import { Inert } from './SkeletonFrame';

const Note = ({ text }: { text: UiText }) => (
  <p className="home-skeleton__note">{translateRuntimeText(text)}</p>
);

const Cards = ({ cards }: { cards: [title: UiText, hint: UiText][] }) => (
  <div className="home-skeleton__cards">
    {cards.map(([title, hint]) => (
      <div key={title} className="home-skeleton__card">
        <span className="home-skeleton__box" />
        <strong>{translateRuntimeText(title)}</strong>
        {translateRuntimeText(hint)}
      </div>
    ))}
  </div>
);

export const FilesSketch = () => (
  <>
    <div className="home-skeleton__line">
      <span className="home-skeleton__path">
        {translate('我的Harbel')} / {translate('全部文件')}
      </span>
      <Inert text="排序" />
      <Inert text="视图" />
      <Inert text="筛选" />
    </div>
    <Cards
      cards={[
        ['文档区', '待接入'],
        ['图片区', '待接入'],
        ['视频区', '待接入'],
        ['其他文件', '待接入'],
      ]}
    />
    <Note text="文件列表模块将在后续迭代中接入，当前为静态布局骨架" />
  </>
);

const Month = ({ title, about, count }: { title: UiText; about: UiText; count: number }) => (
  <section>
    <h2 className="home-skeleton__title">{translateRuntimeText(title)}</h2>
    {translateRuntimeText(about)}
    <div className="home-skeleton__photos">
      {Array.from({ length: count }, (_, photo) => (
        <span key={photo} className="home-skeleton__box" />
      ))}
    </div>
  </section>
);

export const AlbumSketch = () => (
  <>
    <Month title="2026 年 5 月" about="本月 · 0 张照片 · 0 个视频" count={6} />
    <Month title="2026 年 4 月" about="上月 · 0 张照片 · 0 个视频" count={4} />
    <Note text="智能相册与时光轴功能将在后续迭代中接入，当前为静态画廊骨架" />
  </>
);

export const TransferSketch = () => (
  <>
    <div className="home-skeleton__cards">
      {[translate('上传中'), translate('下载中'), translate('已完成')].map(label => (
        <div key={label} className="home-skeleton__card">
          <strong>0</strong>
          {label}
        </div>
      ))}
    </div>
    <table className="home-skeleton__table">
      <thead>
        <tr>
          {[translate('文件名'), translate('大小'), translate('状态'), translate('速度')].map(column => (
            <th key={column}>{column}</th>
          ))}
        </tr>
      </thead>
      <tbody>
        {[1, 2, 3].map(row => (
          <tr key={row}>
            <td>—</td>
            <td>—</td>
            <td>{translate('等待中')}</td>
            <td>—</td>
          </tr>
        ))}
      </tbody>
    </table>
    <Note text="上传下载与传输队列将在后续迭代中接入，当前为静态任务列表骨架" />
  </>
);

export const ShareSketch = () => (
  <>
    <section>
      <h2 className="home-skeleton__title">{translate('我的共享')}</h2>
      {translate('管理您创建或参与的共享链接与协作目录')}
    </section>
    <Cards
      cards={[
        ['共享链接', '0 个有效链接'],
        ['协作目录', '0 个协作中'],
        ['收到的共享', '0 个待查看'],
      ]}
    />
    <Note text="共享链接与协作功能将在后续迭代中接入，当前为静态共享骨架" />
  </>
);
