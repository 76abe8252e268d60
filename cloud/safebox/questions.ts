import type { SafeQuestionsAnswer } from '../../common/wire/harbelSafeBox';

const texts = [
  ['您母亲的姓名是？', '您父亲的生日是？', '您的出生地是？', '您小学的校名是？', '您小学班主任的名字是？'],
  [
    '您配偶的生日是？',
    '您最熟悉的童年好友的名字是？',
    '您第一只宠物的名字是？',
    '您高中班主任的名字是？',
    '您最喜欢的书是？',
  ],
];

/** Users choose one of each step. */
export const safeQuestions: SafeQuestionsAnswer['questions'] = texts.flatMap((ofStep, step) =>
  ofStep.map((question, at) => ({ step_id: step + 1, ques_id: step * 5 + at + 1, question })),
);
