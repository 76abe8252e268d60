export interface GuardDecision {
  kind: 'normal' | 'disabled';
}

/** Asks the service whether this version may still be used. Every version may, so far. */
export async function runVersionGuard(
  _applicationKey: string,
  _policyRequestStarted: () => void,
): Promise<GuardDecision> {
  return { kind: 'normal' };
}

/** False when the client has to quit. */
export async function applyGuardDecision(decision: GuardDecision): Promise<boolean> {
  return decision.kind === 'normal';
}
