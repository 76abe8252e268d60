import type { AnswerFacts, parseRequestRange } from './answerFacts';

type Verdict = { issue: string } | { expectedBytes?: number; maxBytes?: number };

/** Whether an answer brings the bytes that were asked for: others would land in the wrong place of the file. */
export function checkRangeResponse(
  status: number,
  asked: ReturnType<typeof parseRequestRange>,
  facts: AnswerFacts,
  fileSize: number | undefined,
): Verdict {
  if (status >= 400) return {};
  if (asked === 'unparsed') return { issue: 'invalid_request_range' };
  if (status === 200) return checkWhole(asked, facts, fileSize);
  return status === 206 ? checkPart(asked, facts, fileSize) : { issue: 'unexpected_status' };
}

type Asked = { start: number; end?: number } | undefined;

function checkWhole(asked: Asked, facts: AnswerFacts, fileSize: number | undefined): Verdict {
  if (asked?.start) return { issue: 'range_ignored' };
  const declared = facts.encoded ? undefined : facts.declaredBytes;
  if (fileSize !== undefined && declared !== undefined && declared !== fileSize)
    return { issue: 'file_size_mismatch' };
  const expectedBytes = fileSize ?? declared;
  const maxBytes = asked?.end === undefined ? undefined : asked.end + 1;
  if (expectedBytes !== undefined && maxBytes !== undefined && expectedBytes > maxBytes)
    return { issue: 'range_ignored' };
  return { expectedBytes, maxBytes };
}

function checkPart(asked: Asked, facts: AnswerFacts, fileSize: number | undefined): Verdict {
  const { range, declaredBytes, invalidDeclaredLength, encoded } = facts;
  if (!range) return { issue: 'missing_content_range' };
  if (range === 'unparsed') return { issue: 'invalid_content_range' };
  if (encoded) return { issue: 'encoded_range' };
  if (fileSize !== undefined && range.size !== undefined && range.size !== fileSize)
    return { issue: 'file_size_mismatch' };
  const last = (range.size ?? fileSize ?? Number.POSITIVE_INFINITY) - 1;
  // Without a size, an open range may end anywhere; an answer to no range at all may not.
  const end = Math.min(asked?.end ?? last, last);
  const isEndKnown = Number.isFinite(end);
  if (range.start !== (asked?.start ?? 0) || (isEndKnown ? range.end !== end : !asked))
    return { issue: 'range_mismatch' };
  const expectedBytes = range.end - range.start + 1;
  if (invalidDeclaredLength || (declaredBytes !== undefined && declaredBytes !== expectedBytes))
    return { issue: 'declared_length_mismatch' };
  return { expectedBytes };
}
