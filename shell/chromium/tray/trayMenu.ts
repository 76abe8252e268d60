import { Variant } from 'dbus-next';
import type { MenuItem } from '../../types';
import { BusInterface } from './busInterface';

type Properties = Record<string, Variant>;
type Layout = [id: number, properties: Properties, children: Variant[]];

interface Entry {
  properties: Properties;
  children: number[];
  click?(): void;
}

/** The tray's menu as its host reads it, draws it and tells of its clicks. */
export class TrayMenu extends BusInterface {
  readonly Version = 3;
  readonly Status = 'normal';
  private entries = new Map<number, Entry>([[0, { properties: {}, children: [] }]]);
  private revision = 0;
  private lastId = 0;

  constructor() {
    super('com.canonical.dbusmenu');
  }

  setItems(items: MenuItem[]): void {
    this.entries = new Map();
    this.entries.set(0, { properties: {}, children: this.add(items) });
    this.LayoutUpdated(++this.revision, 0);
  }

  GetLayout(parent: number, depth: number): [revision: number, layout: Layout] {
    return [this.revision, this.layout(parent, depth)];
  }

  GetGroupProperties(ids: number[]): [id: number, properties: Properties][] {
    const wanted = ids.length ? ids : [...this.entries.keys()];
    return wanted.flatMap(id => {
      const entry = this.entries.get(id);
      return entry ? [[id, entry.properties]] : [];
    });
  }

  GetProperty(id: number, name: string): Variant {
    return this.entries.get(id)?.properties[name] ?? new Variant('s', '');
  }

  Event(id: number, event: string): void {
    if (event === 'clicked') this.entries.get(id)?.click?.();
  }

  EventGroup(events: [id: number, event: string][]): number[] {
    for (const [id, event] of events) this.Event(id, event);
    return events.map(([id]) => id).filter(id => !this.entries.has(id));
  }

  AboutToShow(): boolean {
    return false;
  }

  AboutToShowGroup(): [updates: number[], errors: number[]] {
    return [[], []];
  }

  LayoutUpdated(revision: number, parent: number): unknown {
    return [revision, parent];
  }

  private add(items: MenuItem[]): number[] {
    return items.map(item => {
      // Never a number again: a late click on an old menu must not reach a new entry.
      const id = ++this.lastId;
      this.entries.set(id, this.entryOf(item));
      return id;
    });
  }

  private entryOf(item: MenuItem): Entry {
    if (item.kind === 'separator')
      return { properties: { type: new Variant('s', 'separator') }, children: [] };
    // "_" marks the letter of a key unless it stands twice.
    const label = new Variant('s', item.label.replaceAll('_', '__'));
    if (item.kind === 'submenu') {
      const properties = { label, 'children-display': new Variant('s', 'submenu') };
      return { properties, children: this.add(item.items) };
    }
    const isEnabled = item.kind === 'action' && item.enabled !== false;
    return {
      properties: { label, enabled: new Variant('b', isEnabled) },
      children: [],
      ...(isEnabled && { click: item.click }),
    };
  }

  private layout(id: number, depth: number): Layout {
    const { properties, children } = this.entries.get(id) ?? { properties: {}, children: [] };
    const shown = depth === 0 ? [] : children;
    return [id, properties, shown.map(child => new Variant('(ia{sv}av)', this.layout(child, depth - 1)))];
  }
}

TrayMenu.configureMembers({
  properties: {
    Version: { signature: 'u', access: 'read' },
    Status: { signature: 's', access: 'read' },
  },
  methods: {
    GetLayout: { inSignature: 'iias', outSignature: 'u(ia{sv}av)' },
    GetGroupProperties: { inSignature: 'aias', outSignature: 'a(ia{sv})' },
    GetProperty: { inSignature: 'is', outSignature: 'v' },
    Event: { inSignature: 'isvu' },
    EventGroup: { inSignature: 'a(isvu)', outSignature: 'ai' },
    AboutToShow: { inSignature: 'i', outSignature: 'b' },
    AboutToShowGroup: { inSignature: 'ai', outSignature: 'aiai' },
  },
  signals: { LayoutUpdated: { signature: 'ui' } },
});
