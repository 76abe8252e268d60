import type { Fields } from '../../../../common/isRecord';
import type { Kit } from './Kit';
import type { KitPluginName } from './vocabulary';

export interface PluginContext {
  kit: Kit;
  option: Fields;
  publish(facts: Fields): void;
  /** As long as the plugin runs. What goes wrong is no failure of the page. */
  listen<Heard extends Event>(target: EventTarget, type: string, heard: (event: Heard) => void): void;
}

/** Notices one kind of thing. An instance starts those that its configuration names. */
export interface KitPlugin {
  name: KitPluginName;
  /** One address is only reported so many times a minute. */
  isLimited?: boolean;
  /** Answers how it stops. */
  start(context: PluginContext): (() => void) | undefined;
  /** Lets go of what it has gathered. */
  clear?(plugin: KitPlugin): void;
}
