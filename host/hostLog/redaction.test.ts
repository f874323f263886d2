/*
 * Compares the whole redacted line with the expected one, so that the text around a credential is
 * checked as well as the mask.
 */
import { expect, test } from 'vitest';
import { redactLogLine } from './redaction';

// Some samples must keep a value: `code=200` outside a query is no sign-in code, and
// "stream_token" is not the whole word "token". A comma, space or quote after a value must also
// survive, so that JSON and lists stay readable.
test.each([
  ['sends to rtmp://a.example/live/abcd-1234', 'sends to rtmp://a.example/live/***'],
  ['RTMPS://a.example:443/app/key?user=1&sig=2 failed', 'RTMPS://a.example:443/app/*** failed'],
  ['rtmp://media.example/vero/64f0/tokentoken', 'rtmp://media.example/vero/64f0/***'],
  ['got eyJhbGciOi.eyJzdWIi.c2ln-_x back', 'got *** back'],
  ['Authorization: Bearer abc.def', 'Authorization: ***'],
  ['authorization=Basic dXNlcjpwYXNz, next', 'authorization=***, next'],
  ['{"authorization":"Basic dXNlcjpwYXNz"}', '{"authorization":"***"}'],
  ['retry with BEARER abc~1', 'retry with bearer ***'],
  ['Set-Cookie: sid=1; Path=/; more\nnext line', 'Set-Cookie: ***\nnext line'],
  ['password=hunter2 user=ann', 'password=*** user=ann'],
  ['{"refreshToken":"abc","code":200}', '{"refreshToken":"***","code":200}'],
  ['client-secret: s3 api_key = "k"', 'client-secret: *** api_key = "***"'],
  ['GET /cb?code=abc&state=xyz&page=2 code=200', 'GET /cb?code=***&state=***&page=2 code=200'],
  ['stream_token=1 secretKey=2', 'stream_token=1 secretKey=2'],
  [undefined, ''],
])('%s', (line, expected) => {
  expect(redactLogLine(line)).toBe(expected);
});
