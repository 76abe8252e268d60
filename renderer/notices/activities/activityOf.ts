import type { Loose } from '../../../common/wire/command';
import type { ActNotion } from '../../../common/wire/harbelActClient';

interface Activity {
  /** The page that tells of it. */
  popup?: string;
  bar?: { text: string; button?: string; address?: string };
}

const hiddenActivity = 2;

/** What is to be shown of an answer. */
export function activityOf({ popup, yellow_bar: bar }: Loose<ActNotion> = {}): Activity {
  const address = popup?.popup_url ?? '';
  const popsUp = popup?.need_popup && Number(popup.act_id) !== hiddenActivity && isWebAddress(address);
  return {
    popup: popsUp ? address : undefined,
    bar: bar?.text ? { text: bar.text, button: bar.button_text, address: bar.url } : undefined,
  };
}

const isWebAddress = (address: string) =>
  URL.canParse(address) && /^https?:$/.test(new URL(address).protocol);
