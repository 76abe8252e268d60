/*
 * Checks which answers to a GET are accepted and how many bytes are then expected. Each row is
 * turned into header values, read by the two parsers and handed to the check, so a row tests
 * parsing and judgement together. A verdict carries byte counts, an issue, or neither.
 */
import { expect, test } from 'vitest';
import { parseRequestRange, responseFactsOf } from './answerFacts';
import { checkRangeResponse } from './checkRangeResponse';

interface Case {
  asked?: string;
  status: number;
  range?: string;
  length?: string;
  encoding?: string;
  fileSize?: number;
  verdict: object;
}

// Ranges are inclusive, so 10-19 expects 10 bytes. A range beyond the end may be cut to the file:
// 40-99 of 50 bytes is answered with 40-49, again 10 bytes. A 200 passes for a range that covers
// the whole file, as 0-49 of 50 does; 0-19 doesn't.
test.for<Case>([
  {
    asked: '10-19',
    status: 206,
    range: '10-19/50',
    length: '10',
    fileSize: 50,
    verdict: { expectedBytes: 10 },
  },
  { asked: '10-', status: 206, range: '10-49/50', verdict: { expectedBytes: 40 } },
  { asked: '10-', status: 206, range: '10-30/*', verdict: { expectedBytes: 21 } },
  { asked: '40-99', status: 206, range: '40-49/50', verdict: { expectedBytes: 10 } },
  { status: 206, range: '0-49/50', verdict: { expectedBytes: 50 } },
  { status: 206, range: '0-49/*', verdict: { issue: 'range_mismatch' } },
  { asked: '10-19', status: 206, range: '11-20/50', verdict: { issue: 'range_mismatch' } },
  { asked: '10-19', status: 206, range: '10-18/50', verdict: { issue: 'range_mismatch' } },
  { asked: '10-19', status: 206, range: '10-19/51', fileSize: 50, verdict: { issue: 'file_size_mismatch' } },
  { asked: '10-19', status: 206, range: '10-19/19', verdict: { issue: 'invalid_content_range' } },
  { asked: '10-19', status: 206, verdict: { issue: 'missing_content_range' } },
  { asked: '10-19', status: 206, range: '10-19/50', encoding: 'gzip', verdict: { issue: 'encoded_range' } },
  {
    asked: '10-19',
    status: 206,
    range: '10-19/50',
    length: '9',
    verdict: { issue: 'declared_length_mismatch' },
  },
  {
    asked: '10-19',
    status: 206,
    range: '10-19/50',
    length: 'ten',
    verdict: { issue: 'declared_length_mismatch' },
  },
  { asked: '10-19', status: 200, length: '50', verdict: { issue: 'range_ignored' } },
  { asked: '0-19', status: 200, length: '50', verdict: { issue: 'range_ignored' } },
  { asked: '0-', status: 200, length: '50', fileSize: 50, verdict: { expectedBytes: 50 } },
  { asked: '0-49', status: 200, length: '50', verdict: { expectedBytes: 50, maxBytes: 50 } },
  { status: 200, length: '51', fileSize: 50, verdict: { issue: 'file_size_mismatch' } },
  { status: 200, length: '9', encoding: 'gzip', fileSize: 50, verdict: { expectedBytes: 50 } },
  { status: 200, verdict: {} },
  { asked: '19-10', status: 206, range: '10-19/50', verdict: { issue: 'invalid_request_range' } },
  { asked: '10-19', status: 204, verdict: { issue: 'unexpected_status' } },
  { asked: '10-19', status: 503, verdict: {} },
])('$asked answered with $status $range is $verdict', given => {
  const { asked, status, range, length, encoding, fileSize, verdict } = given;
  const facts = responseFactsOf({
    'content-range': range && `bytes ${range}`,
    'content-length': length,
    'content-encoding': encoding,
  });
  // The upper-case name also covers the search for the header regardless of case. Without `asked`
  // there is no header, and so no range.
  const request = parseRequestRange(asked ? { RANGE: `bytes=${asked}` } : {});
  // toEqual skips undefined properties, so an empty verdict means neither an issue nor a count, as
  // in the row with 503.
  expect(checkRangeResponse(status, request, facts, fileSize)).toEqual(verdict);
});
