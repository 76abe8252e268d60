/**
 * When a foreign frame goes while the mouse is over a link in it, the browser goes on showing that link's address in the
 * window's corner, until the mouse comes to another link and leaves it: here it does both at once.
 */
export async function forgetAddress(): Promise<void> {
  const link = document.createElement('a');
  link.href = 'about:blank';
  link.style.cssText = 'position: fixed; inset: 0; z-index: 2147483647; cursor: default';
  link.onclick = event => event.preventDefault();
  document.body.append(link);
  await nextFrames();
  link.removeAttribute('href');
  // The browser looks anew at what the mouse is over only where something has moved.
  link.style.top = '1px';
  await nextFrames();
  link.remove();
}

async function nextFrames(): Promise<void> {
  for (let frames = 0; frames < 3; frames++) await new Promise(requestAnimationFrame);
}
