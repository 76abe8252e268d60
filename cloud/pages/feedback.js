// Sends the feedback, whose text stays on the page until the service has it.
const form = document.querySelector('form');
const text = form.querySelector('textarea');
const button = form.querySelector('button');
const failure = form.querySelector('[role=alert]');

form.addEventListener('submit', async event => {
  event.preventDefault();
  text.value = text.value.trim();
  if (!form.reportValidity()) return;
  failure.hidden = true;
  button.disabled = true;
  try {
    const body = new URLSearchParams(new FormData(form));
    const answer = await fetch('', { method: 'POST', body, signal: AbortSignal.timeout(15_000) });
    if (!answer.ok) throw new Error(answer.statusText);
    // The page that the service answers takes the place of this one.
    document.write(await answer.text());
    document.close();
  } catch {
    failure.hidden = false;
    button.disabled = false;
  }
});
