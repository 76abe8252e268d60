import { generateTraceId } from '../core/identifiers';
import type { KitPlugin } from '../core/KitPlugin';

/** Which device reports. */
export const aid: KitPlugin = {
  name: 'aid',
  start({ kit }) {
    const { deviceKey, givenDevice } = kit.profile;
    const given = givenDevice(kit.config);
    try {
      kit.setDevice(typeof given === 'string' && given ? given : storedDevice(deviceKey, given === ''));
    } catch (error) {
      // Not its trail, which names folders of this machine.
      kit.sendSDKError({ msg: String(error) });
    }
    return undefined;
  },
};

function storedDevice(key: string, isNew: boolean): string {
  const stored = isNew ? null : localStorage.getItem(key);
  if (stored) return stored;
  const made = generateTraceId();
  localStorage.setItem(key, made);
  return made;
}
