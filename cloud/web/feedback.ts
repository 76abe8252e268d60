/*
 * Shows the feedback form and takes its text at the same address, as the form names no other. The
 * visitor needn't be signed in. A sent text is stored first, and then the page that tells the
 * surrounding window of it is made, so success isn't reported for a text that wasn't kept.
 */
import type { Cloud } from '../Cloud';
import { type Route, refuse } from '../route';
import { signedIn } from '../signedIn';
import { page } from './page';
import { siteTexts } from './siteTexts';

const style = 'main { min-height: 100vh; margin: 0 auto; }';

/** Stands in a frame of the client, which closes it when it hears that the text was sent. */
export const feedbackRoutes = (cloud: Cloud, host: string): Route[] => [
  {
    host,
    method: 'GET',
    path: '/feedback.html',
    run(request) {
      const { lang, text } = siteTexts(request);
      return page({
        title: text('帮助与反馈'),
        lang,
        style,
        body: `<main><h1>${text('帮助与反馈')}</h1><form method="post">
<p><label for="text">${text('请描述您遇到的问题或建议')}</label></p>
<textarea id="text" name="text" required maxlength="5000"></textarea>
<button class="main">${text('发送')}</button>
<span role="alert" hidden>${text('网络异常，请稍后重试')}</span></form></main>
<script type="module" src="/pages/feedback.js"></script>
<script type="module" src="/pages/keys.js"></script>`,
      });
    },
  },
  {
    host,
    method: 'POST',
    path: '/feedback.html',
    async run(request) {
      const feedback = (await request.form()).get('text')?.trim();
      // The `required` in the form lets blanks pass, so a text of nothing but blanks is refused
      // here.
      if (!feedback) return refuse(400, 'There is no text.');
      // Without an account the uid is `undefined`, and the text is stored all the same.
      cloud.store.addFeedback(signedIn(request, cloud)?.uid, feedback);
      const { lang, text } = siteTexts(request);
      return page({
        title: text('已发送'),
        lang,
        style,
        body: `<main><h1>${text('已发送')}</h1><p>${text('感谢您的反馈。')}</p></main>
<script>parent.postMessage({ action: 'send_succeed' }, '*')</script>`,
      });
    },
  },
];
