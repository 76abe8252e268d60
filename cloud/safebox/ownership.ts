import type { SafeAnswer, SafeWireStrategy } from '../../common/wire/harbelSafeBox';
import type { Cloud } from '../Cloud';
import { list, natural, text } from '../fields';
import { Refusal } from '../refusal';
import type { Answered, SafeBoxRow } from '../store/SafeBoxTable';
import type { Store } from '../store/Store';
import { contactKind, contactNamed, storedContact } from './contacts';
import { safeQuestions } from './questions';

// How somebody shows that a safe box is theirs. Each secret has its limit, whichever command brings it.

export function safeBoxOf(uid: number, { safeBoxes }: Store): SafeBoxRow {
  const box = safeBoxes.get(uid);
  if (!box) throw new Refusal(25702);
  return box;
}

/** Whether the digest is that of the box's password. */
export function isSafePassword(uid: number, digest: string, store: Store): boolean {
  const { safeBoxes, tries } = store;
  safeBoxOf(uid, store);
  if (!tries.left(uid, 'safePassword')) throw new Refusal(25704);
  const isRight = safeBoxes.isPassword(uid, digest);
  if (isRight) tries.forget(uid, 'safePassword');
  else tries.add(uid, 'safePassword');
  return isRight;
}

/** For each of the user's questions, whether it is answered rightly. */
export function checkAnswers(uid: number, items: SafeAnswer[] | undefined, { safeBoxes, tries }: Store) {
  if (!safeBoxes.questions(uid).length) throw new Refusal(25726);
  if (!tries.left(uid, 'safeAnswers')) throw new Refusal(25706);
  const checked = safeBoxes.check(uid, answered(items));
  const isRight = checked.every(answer => answer.isRight);
  if (!isRight) tries.add(uid, 'safeAnswers');
  return { isRight, checked };
}

/** For a new password in the place of a forgotten one. */
export function proveOwner(
  uid: number,
  strategy: SafeWireStrategy | undefined,
  { store, verifyCodes }: Cloud,
): void {
  if (strategy?.verify_type === 1) {
    if (!checkAnswers(uid, strategy.items, store).isRight) throw new Refusal(25705);
    return;
  }
  const kind = contactKind(strategy?.verify_type);
  const { verify_id, verify_code } = proofOf(strategy);
  const id = storedContact(kind, verify_id, safeBoxOf(uid, store));
  verifyCodes.takeSignature({ uid, kind, id }, text(verify_code));
}

/** Checks by what users will prove that the box is theirs, answers or a contact. Answers a function that stores it. */
export function newProof(uid: number, strategy: SafeWireStrategy, { store, verifyCodes }: Cloud): () => void {
  const { safeBoxes } = store;
  if (strategy?.verify_type === 1) {
    const answers = answered(strategy.items);
    if (answers.length !== 2) throw new Refusal(25709);
    const isKnown = answers.every(({ step, question, answer }, at) => {
      const isOffered = safeQuestions.some(each => each.step_id === step && each.ques_id === question);
      return isOffered && step === at + 1 && answer.trim();
    });
    if (!isKnown) throw new Refusal(25710);
    return () => safeBoxes.setAnswers(uid, answers);
  }
  const kind = contactKind(strategy?.verify_type);
  const { verify_id, verify_code } = proofOf(strategy);
  const id = contactNamed(kind, verify_id, safeBoxes.get(uid));
  verifyCodes.take({ uid, kind, id }, text(verify_code));
  return () => safeBoxes.setContact(uid, kind, id);
}

const answered = (items: SafeAnswer[] | undefined): Answered[] =>
  list(items).map(({ step_id, ques_id, answer }) => ({
    step: natural(step_id),
    question: natural(ques_id),
    answer: text(answer),
  }));

/** A request can lack it, whatever its type says. */
const proofOf = (strategy: SafeWireStrategy | undefined) =>
  Object(strategy?.verify_type === 3 ? strategy.phone_item : Object(strategy).mail_item) as {
    verify_id?: string;
    verify_code?: string;
  };
