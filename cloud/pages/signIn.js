// The page that was asked for comes when the person has signed in.
addEventListener('message', ({ origin, data }) => {
  if (origin === location.origin && data?.action === 'yelk_login_ok') location.reload();
});
