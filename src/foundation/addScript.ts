/** Loads a script into the page; fails when it cannot be fetched or takes longer than `timeout` ms. */
export function addScript(src: string, timeout = 30_000): Promise<void> {
  return new Promise((resolve, reject) => {
    const script = document.createElement('script');
    const fail = (reason: string) => {
      script.remove();
      reject(new Error(`The script ${src} ${reason}.`));
    };
    const timer = setTimeout(() => fail('takes too long to load'), timeout);
    script.onload = () => {
      clearTimeout(timer);
      resolve();
    };
    script.onerror = () => {
      clearTimeout(timer);
      fail('cannot be loaded');
    };
    script.src = src;
    document.body.append(script);
  });
}
