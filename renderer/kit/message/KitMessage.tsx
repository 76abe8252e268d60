import { createRoot, type Root } from 'react-dom/client';
import { attachTargetOf, getGlobalConfig, KitConfigProvider } from '../kitConfig';
import { Message } from './Message';
import { MessageList } from './MessageList';
import { completeMessageOptions, type MessageOptions, type MessagePlacement } from './messageOptions';

type ShownMessage = ReturnType<typeof completeMessageOptions> & { id: number };

/** The messages that stand in one place of the window, newest last. */
class PlacedMessages {
  private readonly root: Root;
  private messages: ShownMessage[] = [];

  constructor(private readonly placement: MessagePlacement) {
    const element = document.createElement('div');
    attachTargetOf('Message')?.append(element);
    this.root = createRoot(element);
  }

  add(message: ShownMessage): void {
    this.show([...this.messages, message]);
  }

  remove(id: number): void {
    this.show(this.messages.filter(message => message.id !== id));
  }

  clear(): void {
    this.show([]);
  }

  private show(messages: ShownMessage[]): void {
    this.messages = messages;
    this.root.render(
      <KitConfigProvider value={getGlobalConfig()}>
        <MessageList placement={this.placement} zIndex={messages.at(-1)?.zIndex}>
          {messages.map(({ id, placement, zIndex, ...message }) => (
            <Message
              key={id}
              {...message}
              onClose={trigger => {
                message.onClose?.(trigger);
                this.remove(id);
              }}
            />
          ))}
        </MessageList>
      </KitConfigProvider>,
    );
  }
}

class MessageApi {
  private readonly lists = new Map<MessagePlacement, PlacedMessages>();
  private nextId = 1;

  info = (text: string, duration?: number) => this.show({ theme: 'info', content: text, duration });
  success = (text: string, duration?: number) => this.show({ theme: 'success', content: text, duration });
  warning = (text: string, duration?: number) => this.show({ theme: 'warning', content: text, duration });
  error = (text: string, duration?: number) => this.show({ theme: 'error', content: text, duration });

  show(options: MessageOptions): void {
    const message = { ...completeMessageOptions(options), id: this.nextId++ };
    const { placement } = message;
    const list = this.lists.get(placement) ?? new PlacedMessages(placement);
    this.lists.set(placement, list);
    list.add(message);
  }

  closeAll(): void {
    for (const list of this.lists.values()) list.clear();
  }
}

/** Short notices at the edge of the window. */
export const KitMessage = new MessageApi();
