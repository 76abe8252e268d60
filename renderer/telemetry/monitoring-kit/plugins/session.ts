/*
 * Keeps a session, the current view and at most one running action in the kit's snapshot, and
 * publishes records as they begin and end; whether the start of an action is told depends on the
 * profile. At start it adopts a session from the configured sources or makes one, then opens the
 * first view. From then on activity prolongs the session, a changed route ends one view and opens
 * the next, and an interaction can start an action. Ends go from the inside out, action, view,
 * session, and each is told while the snapshot still holds it.
 */
import { type Fields, isPlainRecord } from '../../../../common/isRecord';
import { generateSpanId } from '../core/identifiers';
import type { KitPlugin, PluginContext } from '../core/KitPlugin';
import { watchRoutes } from '../hooks/routeHook';
import { actionName } from './session/actionName';
import { ForcedActions } from './session/ForcedActions';
import { findSession, keepSession, newSession, type SessionOrigin } from './session/sessionSources';
import { targetPath } from './session/targetPath';
import { watchPageWork } from './session/watchPageWork';

const idleMs = 15 * 60_000;
const longestMs = 4 * 3_600_000;
const lookMs = 1000;
const activities = ['click', 'touchstart', 'keydown', 'scroll'];

/** A visit, the views in it, and what a click sets off. Every record of the page names the three. */
export const session: KitPlugin = {
  name: 'session',
  start: context => new Session(context).start(),
};

class Session {
  private origin: SessionOrigin = newSession();
  private startedAt = 0;
  private expiresAt = 0;
  private look?: ReturnType<typeof setInterval>;
  private opening?: ReturnType<typeof setTimeout>;
  private address = location.href;
  private stopAction?: () => void;

  private readonly forced: ForcedActions;

  constructor(private readonly context: PluginContext) {
    this.forced = new ForcedActions(context.option.actionTag);
  }

  start(): () => void {
    const { kit, option, listen } = this.context;

    this.begin(
      findSession(kit.profile.session.sources, { topic: kit.config.id, generator: option.sessionGenerator }),
    );
    this.openView({ loading_type: 'initial_load', referrer: '' });
    // These listeners are set before those for actions: a click after expiry first rebuilds the
    // session and then starts its action in the new one.
    for (const type of activities) listen(window, type, () => this.noticeActivity());
    for (const type of actionTypes(option.actionTypes))
      listen(window, type, event => this.startAction(event));
    kit.events.on('requestSessionRebuild', () => this.rebuild());
    const stopRoutes = watchRoutes(() => this.lookAtAddress());
    listen(window, 'beforeunload', () => {
      // Set before close, so that it holds when the last records are published.
      kit.sendNow = true;
      this.close();
    });
    return () => {
      stopRoutes();
      clearInterval(this.look);
      clearTimeout(this.opening);
      this.stopAction?.();
      kit.updateSnapshootInfo({ session: undefined, view: undefined, action: undefined });
    };
  }

  /**
   * Two limits count: four hours in all from the start, and the idle time from the last activity.
   * With the default of 15 minutes, a click at minute 50 moves the end to minute 65.
   */
  private get isAlive(): boolean {
    const now = Date.now();
    return now - this.startedAt < longestMs && now < this.expiresAt;
  }

  private begin(origin: SessionOrigin): void {
    const { kit } = this.context;
    this.origin = origin;
    this.startedAt = Date.now();
    this.forced.reset();
    this.extend();
    clearInterval(this.look);
    this.look = setInterval(() => {
      if (!this.isAlive) this.expire();
    }, lookMs);
    keepSession({ id: kit.config.id, sessionId: origin.id });
    kit.updateSnapshootInfo({ session: { id: origin.id } });
    kit.logger.info('session from:', origin);
    const { openingDelay } = kit.profile.session;
    if (openingDelay) this.opening = setTimeout(() => this.tell('session', true), openingDelay);
    else this.tell('session', true);
  }

  private extend(): void {
    const { sessionExpiration } = this.context.option;
    this.expiresAt = Date.now() + (typeof sessionExpiration === 'number' ? sessionExpiration : idleMs);
  }

  private noticeActivity(): void {
    if (this.isAlive) {
      this.extend();
      return;
    }
    this.rebuild();
  }

  private rebuild(): void {
    const { kit, option } = this.context;
    // After expiry the session is already out of the snapshot, and its end must not be told again.
    if (kit.snapshotOf('session')) this.expire();
    this.begin(newSession());
    this.openView({ loading_type: 'initial_load', referrer: '' });
    const { onSessionRebuild } = option;
    if (typeof onSessionRebuild === 'function') kit.guard(() => onSessionRebuild(this.origin.id));
    kit.hasHadSession = true;
    kit.events.emit('sessionRebuild', undefined);
  }

  private expire(): void {
    clearInterval(this.look);
    keepSession();
    // close reads the snapshot to learn what is open, so it must come before the update that
    // clears it.
    this.close();
    this.context.kit.updateSnapshootInfo({ session: undefined, view: undefined });
  }

  private close(): void {
    this.endAction();
    for (const type of ['view', 'session']) if (this.context.kit.snapshotOf(type)) this.tell(type, false);
  }

  private openView(about: Fields): void {
    const { kit } = this.context;
    const view_name = document.title || kit.getCurrentPageUrl();
    const view_url = location.href;
    kit.updateSnapshootInfo({ view: { id: generateSpanId(), view_name, view_url, ...about } });
    this.tell('view', true);
  }

  /** Another path is another view, and so is another route behind the hash. */
  private lookAtAddress(): void {
    const { address } = this;
    const [before, now] = [new URL(address), new URL(location.href)];
    const routeOf = ({ hash }: URL) => hash.split('?', 1)[0]!;
    const isPlace = document.getElementById(now.hash.slice(1)) !== null;
    // The search and the query behind the hash do not count: on the same path, #/list?page=1 to
    // #/list?page=2 stays one view, while #/detail opens another. A hash that is the id of an
    // element is only a jump within the page.
    if (before.pathname === now.pathname && (isPlace || routeOf(before) === routeOf(now))) return;
    this.address = now.href;
    if (!this.context.kit.snapshotOf('view')) return;
    this.endAction();
    this.tell('view', false);
    this.openView({ loading_type: 'route_change', referer: address });
  }

  private startAction({ target, type }: Event): void {
    const { kit, option } = this.context;
    const { isWhiteList } = kit.sampling;
    const isRunning = kit.snapshotOf('action') !== undefined;
    // While an action runs, further events start nothing; only a white-listed kit whose profile
    // restarts actions lets them replace it.
    if (!(target instanceof Element) || (isRunning && !(isWhiteList && kit.profile.session.restartsActions)))
      return;
    const tag = option.actionTag ? this.forced.tagOf(target) : undefined;
    const isSampled = () => Math.random() < (kit.sampling.rateOf('session') ?? 0);
    // A white-listed kit skips both the rates and the count of forced actions.
    if (!isWhiteList && !this.forced.admits(tag, isSampled)) return;
    this.endAction();
    const attribute = String(option.customActionNameAttribute ?? 'data-oxwell-action-name');
    const locator = option.actionLocator || undefined;
    kit.updateSnapshootInfo({
      action: {
        id: generateSpanId(),
        timestamp: Date.now(),
        action_type: type,
        action_name: actionName(target, attribute),
        action_target_name: target.nodeName.toLowerCase(),
        action_target_path: locator && targetPath(target, isPlainRecord(locator) ? locator : {}),
        action_tag: tag,
      },
    });
    if (kit.profile.session.tellsActionStart) this.tell('action', true);
    this.stopAction = watchPageWork(kit, () => this.endAction());
  }

  /**
   * Several paths lead here. Without an action in the snapshot it does nothing, so an end is told
   * once.
   */
  private endAction(): void {
    const { kit } = this.context;
    const action = kit.snapshotOf('action');
    if (!action) return;
    this.stopAction?.();
    const timestamp = Number(action.timestamp);
    // If the start was not told, this is the only record of the action and must carry its time:
    // begun at 1000 and ended at 1750, it has the duration 750.
    this.tell(
      'action',
      false,
      kit.profile.session.tellsActionStart ? {} : { timestamp, duration: Date.now() - timestamp },
    );
    kit.updateSnapshootInfo({ action: undefined });
  }

  private tell(session_type: string, is_active: boolean, more: Fields = {}): void {
    const { id, ...origin } = this.origin;
    this.context.publish({ session_type, is_active, ...origin, msg: session_type, type: 'session', ...more });
  }
}

/**
 * Nothing given, or true, means clicks; a list names its own types; anything else, such as false,
 * gives none and so turns actions off.
 */
function actionTypes(given: unknown): string[] {
  if (given === undefined || given === true) return ['click'];
  return Array.isArray(given) ? given.map(String) : [];
}
