const [frame, save, text] = ['editor', 'save', 'text'].map((id) => document.getElementById(id));
const editor = (name, ...values) => frame.contentWindow[`orvella_backend_${name}`](...values);

/** Android hosts send maps as URL-safe Base64 of their UTF-8 text. Hosts on Qt, iOS and Windows send the text itself. */
function encoded(map) {
  const bytes = Array.from(new TextEncoder().encode(map), (byte) => String.fromCharCode(byte));
  return btoa(bytes.join('')).replaceAll('+', '-').replaceAll('/', '_');
}

const answers = {
  onProgramReady() {
    const id = localStorage.getItem('open');
    const kept = localStorage.getItem(id);
    if (kept) editor('coreLoadMap', '{}', id, '', encoded(kept));
    else editor('coreNewMap', '{}', editor('getNewGuid'), 'My map');
    save.addEventListener('click', keep);
    // Systems end paused apps without a word.
    document.addEventListener('visibilitychange', keep);
  },
  /** A new map brings its identifier along: another one may be open already. */
  onCreateMap: (map) => store(JSON.parse(map).guid, map),
  /** The editor asks for a text. The host's own text field stands over the topic, whose middle comes to x and y. */
  doShowUserInputMenu(x, y, value, selectsAll) {
    text.style.left = `${x}px`;
    text.style.top = `${y}px`;
    text.value = value;
    text.hidden = false;
    text.focus();
    if (selectsAll) text.select();
  },
  /** The editor has ended the input, and takes the text now. */
  onInputTextDismissed: () => closeText(text.value),
};
// The editor calls each notice of `src/shell/hostNotifier.ts`; this host has no use for the others.
const host = new Proxy(answers, { get: (all, name) => all[name] ?? (() => {}) });

/** Without a value the topic keeps its text. */
function closeText(...value) {
  if (text.hidden) return;
  text.hidden = true;
  editor('submitText', ...value);
  frame.contentWindow.focus();
}
text.addEventListener('blur', () => closeText(text.value));
text.addEventListener('keydown', (event) => {
  if (event.key === 'Escape') closeText();
  if (event.key !== 'Enter' || event.shiftKey || event.isComposing) return;
  event.preventDefault();
  closeText(text.value);
});

function keep() {
  closeText(text.value);
  const map = editor('coreSaveMap', 'false');
  // The user may have imported a file, which is a new map.
  if (map) store(editor('getActiveMapKey'), map);
}

/** Each map is kept by its identifier. */
function store(id, map) {
  try {
    localStorage.setItem(id, map);
    localStorage.setItem('open', editor('getActiveMapKey'));
  } catch {
    // A few photos fill it.
    alert('There is no room left to keep this map. Your last changes are not saved.');
  }
}

// The host's object has to be there before the editor's own scripts.
fetch('/host.html')
  .then((page) => page.text())
  .then((page) => {
    frame.contentWindow.externalAndroid = host;
    const { contentDocument } = frame;
    contentDocument.open();
    contentDocument.write(page);
    contentDocument.close();
    // What is touched there may act before the text field loses the keyboard.
    frame.contentWindow.addEventListener('pointerdown', () => closeText(text.value), true);
  });
