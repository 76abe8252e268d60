import { BusInterface } from './busInterface';

export type Picture = [width: number, height: number, pixels: Buffer];

/** The tray's icon as its host reads it and tells of its clicks. */
export class StatusItem extends BusInterface {
  readonly Category = 'ApplicationStatus';
  readonly Status = 'Active';
  readonly IconName = '';
  readonly ItemIsMenu = false;
  readonly Id: string;
  Title = '';
  IconPixmap: Picture[] = [];
  ToolTip: [icon: string, pictures: Picture[], title: string, text: string] = ['', [], '', ''];

  constructor(
    name: string,
    readonly Menu: string,
    private readonly clicks: { click(): void; rightClick(): void },
  ) {
    super('org.kde.StatusNotifierItem');
    this.Id = name;
  }

  setIcon(pictures: Picture[]): void {
    this.IconPixmap = pictures;
    this.NewIcon();
  }

  setTooltip(text: string): void {
    this.Title = text;
    this.ToolTip = ['', [], text, ''];
    this.NewTitle();
    this.NewToolTip();
  }

  Activate(): void {
    this.clicks.click();
  }

  ContextMenu(): void {
    this.clicks.rightClick();
  }

  NewIcon(): void {}
  NewTitle(): void {}
  NewToolTip(): void {}
}

const read = (signature: string) => ({ signature, access: 'read' }) as const;

StatusItem.configureMembers({
  properties: {
    Category: read('s'),
    Id: read('s'),
    Title: read('s'),
    Status: read('s'),
    IconName: read('s'),
    IconPixmap: read('a(iiay)'),
    ToolTip: read('(sa(iiay)ss)'),
    ItemIsMenu: read('b'),
    Menu: read('o'),
  },
  methods: { Activate: { inSignature: 'ii' }, ContextMenu: { inSignature: 'ii' } },
  signals: { NewIcon: {}, NewTitle: {}, NewToolTip: {} },
});
