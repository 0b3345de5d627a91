import { expect, onTestFinished, test, vi } from 'vitest';
import { ErrorHook } from './errorHook.ts';

function pageWith(send: () => void) {
  const alerts: string[] = [];
  const page = new EventTarget();
  const hook = new ErrorHook({ send }, (text) => alerts.push(text));
  hook.listen(page as Window);
  const fail = () =>
    page.dispatchEvent(Object.assign(new Event('error'), { message: 'Oops', filename: 'a.js', lineno: 7 }));
  return { hook, page, alerts, fail };
}

test('the user is told of an error also when the host can’t be', () => {
  const send = vi.fn();
  const { alerts, fail } = pageWith(send);
  fail();
  fail();
  const text = 'Error occured: Oops\n7\na.js';
  expect(send).toHaveBeenCalledExactlyOnceWith('onError', 'Oops', 'a.js', 7, text);
  expect(alerts).toEqual([text]);

  const alone = pageWith(() => {
    throw new Error('no host');
  });
  alone.fail();
  expect(alone.alerts).toEqual([text]);
});

test('an error is shown again only when it has not occurred for a while since the user closed its message', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const send = vi.fn(() => void vi.advanceTimersByTime(60_000));
  const { fail } = pageWith(send);
  const failEvery = (pause: number, times: number) => {
    for (let i = 0; i < times; i++) {
      vi.advanceTimersByTime(pause);
      fail();
    }
    return send.mock.calls.length;
  };
  expect([failEvery(100, 100), failEvery(5000, 1), failEvery(100, 100)]).toEqual([1, 2, 2]);
});

test('rejected promises are shown, too, but nothing while a photo editor is open', () => {
  const { hook, page, alerts, fail } = pageWith(() => {});
  const reason = Object.assign(new Error('late'), { stack: 'Error: late\n  at f (https://a.test/b.js:7:3)' });
  page.dispatchEvent(Object.assign(new Event('unhandledrejection'), { reason }));
  expect(alerts).toEqual(['Error occured: Error: late\n7\nhttps://a.test/b.js']);
  hook.errorIsAlert = false;
  fail();
  expect(alerts).toHaveLength(1);
});
