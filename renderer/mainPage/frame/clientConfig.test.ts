import { expect, test } from 'vitest';
import { parseClientConfig } from './clientConfig';

const off = { isBeta: false, surveyShow: false, feedbackShow: false, devList: [] };

test.each([
  { document: null, config: off },
  { document: 'text', config: off },
  { document: { is_beta: 'true', survey_url: '', dev_list: ['1'] }, config: off },
  {
    document: { is_beta: true, survey_show: true, survey_url: 'http://s/', dev_list: ' 123,, 456 ' },
    config: { ...off, isBeta: true, surveyShow: true, surveyUrl: 'http://s/', devList: ['123', '456'] },
  },
])('the document $document means $config', ({ document, config }) => {
  expect(parseClientConfig(document)).toEqual(config);
});
