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
  const limit = new AbortController();
  let seconds = 15;
  // A time in which the machine stood still is one tick: the answer may be there.
  const counting = setInterval(() => --seconds || limit.abort(), 1000);
  try {
    const body = new URLSearchParams(new FormData(form));
    const answer = await fetch('', { method: 'POST', body, signal: limit.signal });
    if (!answer.ok) throw new Error(answer.statusText);
    // The page that the service answers takes the place of this one.
    document.write(await answer.text());
    document.close();
  } catch {
    failure.hidden = false;
    button.disabled = false;
  } finally {
    clearInterval(counting);
  }
});
