// In a frame of the client, the keys write in this page's text or scroll it as soon as it is there. Escape is meant for
// the client: it closes the whole, but takes no text along that somebody is writing.
(document.querySelector('textarea') ?? window).focus();
addEventListener('keydown', event => {
  if (event.key !== 'Escape' || event.defaultPrevented) return;
  if (event.target.value) event.target.blur();
  else parent.postMessage({ action: 'close' }, '*');
});
