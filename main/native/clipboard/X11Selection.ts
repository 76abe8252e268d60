import type x11 from 'x11';

type Connection = Parameters<Parameters<typeof x11.createClient>[0]>[1];
type Client = Connection['client'];
type Ask = Omit<Parameters<Client['SendEvent']>[3], 'name'>;

const copiedFiles = 'x-special/gnome-copied-files';
/** The server's own names for a list of types and for its elements. */
const atomType = 4;
const [replace, append] = [0, 2];
/** A request to the server holds a quarter of a megabyte at most. */
const pieceBytes = 128 * 1024;

interface Listener {
  changed(owner: 'nobody' | 'us' | 'others'): void;
  /** Somebody pastes what `own` has promised, and waits for the text. */
  asked(): Promise<string>;
}

/** The clipboard as the X server knows it: who owns it, and who asks the owner for what. */
export class X11Selection {
  private constructor(
    private readonly client: Client,
    private readonly window: number,
    private readonly atoms: { clipboard: number; targets: number; files: number },
    private readonly listener: Listener,
  ) {}

  static async open(listener: Listener): Promise<X11Selection> {
    // The library would take the first display, which may be somebody else's.
    if (!process.env.DISPLAY) throw new Error('There is no display');
    const { default: x11 } = await import('x11');
    const { client, screen } = await new Promise<Connection>((resolve, reject) => {
      const connecting = x11.createClient((error, display) => (error ? reject(error) : resolve(display)));
      connecting.on('error', reject);
    });
    const atom = (name: string) =>
      new Promise<number>((resolve, reject) =>
        client.InternAtom(false, name, (error, found) => (error ? reject(error) : resolve(found))),
      );
    const [clipboard, targets, files] = await Promise.all(['CLIPBOARD', 'TARGETS', copiedFiles].map(atom));
    const { root } = screen[0]!;
    const window = client.AllocID();
    client.CreateWindow(window, root, 0, 0, 1, 1);
    const atoms = { clipboard: clipboard!, targets: targets!, files: files! };
    const selection = new X11Selection(client, window, atoms, listener);
    client.on('event', event => {
      if (event.name === 'SelectionRequest') void selection.answer(event);
      else if (event.name === 'SelectionNotify' && event.selection === clipboard)
        listener.changed(event.owner === 0 ? 'nobody' : event.owner === window ? 'us' : 'others');
    });
    const fixes = await new Promise<Parameters<Parameters<Client['require']>[1]>[1]>((resolve, reject) =>
      client.require('fixes', (error, found) => (error ? reject(error) : resolve(found))),
    );
    const { SetSelectionOwner, SelectionWindowDestroy, SelectionClientClose } = fixes.SelectionEventMask;
    const changes = SetSelectionOwner | SelectionWindowDestroy | SelectionClientClose;
    fixes.SelectSelectionInput(root, clipboard!, changes);
    return selection;
  }

  /** Promises files to whoever pastes. */
  own(): void {
    this.client.SetSelectionOwner(this.window, this.atoms.clipboard);
  }

  clear(): void {
    this.client.SetSelectionOwner(0, this.atoms.clipboard);
  }

  private async answer({ requestor, selection, target, property, time }: Ask): Promise<void> {
    const { client } = this;
    const { targets, files } = this.atoms;
    const isKnown = target === targets || target === files;
    if (target === targets)
      client.ChangeProperty(replace, requestor, property, atomType, 32, [targets, files]);
    if (target === files) {
      const text = Buffer.from(await this.listener.asked());
      client.ChangeProperty(replace, requestor, property, files, 8, text.subarray(0, pieceBytes));
      for (let at = pieceBytes; at < text.length; at += pieceBytes)
        client.ChangeProperty(append, requestor, property, files, 8, text.subarray(at, at + pieceBytes));
    }
    const told = { name: 'SelectionNotify', time, requestor, selection, target } as const;
    client.SendEvent(requestor, false, 0, { ...told, property: isKnown ? property : 0 });
  }
}
