/*
 * Opens a dialog from plain code by rendering it through a React root of its own into a div that
 * it attaches to the page. The constructor draws and attaches at once. Later operations wait for
 * nextFrame, and redraw from the merged options or take the dialog down.
 */
import { createRoot, type Root } from 'react-dom/client';
import { createLogger } from '../../foundation/log';
import { type AttachTarget, attachTargetOf, getGlobalConfig, KitConfigProvider } from '../kitConfig';
import { nextFrame } from '../nextFrame';
import { Dialog, type DialogProps } from './Dialog';

interface KitDialogOptions extends Partial<Omit<DialogProps, 'container'>> {
  attach?: AttachTarget;
}

/** A dialog that code opens without a screen to draw it. Each operation takes effect on the next frame. */
class DialogHandle {
  /**
   * Outlives destroy, so that show can attach it again and draw into it with a new root.
   */
  private readonly fragment = document.createElement('div');
  private root: Root | undefined;

  constructor(private options: KitDialogOptions) {
    this.draw();
    this.append();
  }

  show = () =>
    this.change(() => {
      this.append();
      this.options.visible = true;
      this.draw();
    });

  update = (options: KitDialogOptions) =>
    this.change(() => {
      // Merged even when nothing is drawn, so an update after destroy counts at the next show. A
      // new attach also waits for show, because only that appends again.
      this.options = { ...this.options, ...options };
      if (this.root) this.draw();
    });

  setConfirmLoading = (confirmLoading: boolean) => this.update({ confirmLoading });

  destroy = () =>
    this.change(() => {
      this.root?.unmount();
      // An unmounted root can't render again; clearing it makes draw create another, and a second
      // destroy harmless.
      this.root = undefined;
      this.fragment.remove();
    });

  hide = this.destroy;

  private change(step: () => void): void {
    nextFrame(step);
  }

  private append(): void {
    const target = attachTargetOf('Dialog', this.options.attach);
    if (target) target.append(this.fragment);
    else createLogger('Dialog').error('attach is not exist');
  }

  private draw(): void {
    // Both handlers are kept out of rest because the ones below wrap them: the caller's runs
    // first, then destroy.
    const { attach, visible = true, onClose, onCancel, ...rest } = this.options;
    this.root ??= createRoot(this.fragment);
    this.root.render(
      <KitConfigProvider value={getGlobalConfig()}>
        <Dialog
          isQuestion
          {...rest}
          visible={visible}
          container={this.fragment}
          onClose={() => {
            onClose?.();
            this.destroy();
          }}
          onCancel={event => {
            onCancel?.(event);
            this.destroy();
          }}
        />
      </KitConfigProvider>,
    );
  }
}

export const KitDialog = {
  confirm: (options: KitDialogOptions) => new DialogHandle({ ...options }),
  /** A dialog with nothing to decide: it has no cancel button. */
  alert: (options: KitDialogOptions) => new DialogHandle({ ...options, cancelBtn: null }),
};
