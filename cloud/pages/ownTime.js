// The cloud can't know in which time zone a visitor lives.
const format = new Intl.DateTimeFormat(document.documentElement.lang, {
  dateStyle: 'long',
  timeStyle: 'short',
});
for (const time of document.querySelectorAll('time'))
  time.textContent = format.format(new Date(time.dateTime));
