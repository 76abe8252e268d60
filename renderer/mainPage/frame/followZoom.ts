/** Tells the styles how much larger the page is drawn than the window around it. */
export function followZoom(): void {
  const follow = () =>
    document.documentElement.style.setProperty(
      '--vd-zoom',
      String(devicePixelRatio / parent.devicePixelRatio),
    );
  addEventListener('resize', follow);
  follow();
}
