import Quill from 'quill';

/** While a word is being composed, its line belongs to the input method. */
export async function wordDone(quill: Quill): Promise<void> {
  if (!quill.composition.isComposing || !quill.root.isConnected) return;
  await new Promise(done => quill.once(Quill.events.COMPOSITION_END, done));
}
