import { change, command, commandsOf, type Empty } from './command';

/** Activities of the service, such as a discount for some days. */
export const harbelActClient = commandsOf('harbelActClient', {
  HarbelActGetNotion: command<Empty, { notion?: ActNotion }>(17081),
  HarbelActCloseYellowBar: change<{ act_id: number }, Empty>(17082),
});

/** What people are told of an activity: by a page in a pop-up, and by a line above all pages. */
export interface ActNotion {
  popup?: { need_popup: boolean; act_id: number; popup_url: string };
  yellow_bar?: { text: string; button_text?: string; url?: string };
}
