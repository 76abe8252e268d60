import type { Cloud } from '../Cloud';
import { type Route, refuse } from '../route';
import { signedIn } from '../signedIn';
import { page } from './page';

const style = 'main { min-height: 100vh; margin: 0 auto; }';

/** Stands in a frame of the client, which closes it when it hears that the text was sent. */
export const feedbackRoutes = (cloud: Cloud, host: string): Route[] => [
  {
    host,
    method: 'GET',
    path: '/feedback.html',
    run: () =>
      page({
        title: '帮助与反馈',
        style,
        body: `<main><h1>帮助与反馈</h1><form method="post">
<p><label for="text">请描述您遇到的问题或建议</label></p>
<textarea id="text" name="text" required maxlength="5000"></textarea>
<button class="main">发送</button></form></main>`,
      }),
  },
  {
    host,
    method: 'POST',
    path: '/feedback.html',
    async run(request) {
      const text = (await request.form()).get('text')?.trim();
      if (!text) return refuse(400, 'There is no text.');
      cloud.store.addFeedback(signedIn(request, cloud)?.uid, text);
      return page({
        title: '已发送',
        style,
        body: `<main><h1>已发送</h1><p>感谢您的反馈。</p></main>
<script>parent.postMessage({ action: 'send_succeed' }, '*')</script>`,
      });
    },
  },
];
