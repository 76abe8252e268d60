import { DomainError } from '../../../common/DomainError';
import { translateRuntimeText } from '../i18n/i18n';
import type { UiText } from '../i18n/uiTexts';

/** A class for one kind of failure, with its own message for want of a better one. */
export const failureClass = (name: string, code: string, text: UiText) =>
  class extends DomainError {
    override name = name;

    constructor(cause?: unknown, message: string = translateRuntimeText(text)) {
      super({ code, message, cause });
    }
  };
