import { look } from '../src/foundation/look.ts';
import type { MapSummary } from './store/maps.ts';

const ESCAPES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
};
const escapeHtml = (text: string): string => text.replace(/[&<>"']/g, (letter) => ESCAPES[letter] ?? letter);

const time = new Intl.DateTimeFormat('en', { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' });
const day = new Intl.DateTimeFormat('en', { day: 'numeric', month: 'long' });
const dayOfYear = new Intl.DateTimeFormat('en', { day: 'numeric', month: 'long', year: 'numeric' });

export function whenChanged(changed: Date, now: Date): string {
  const midnight = new Date(now.getFullYear(), now.getMonth(), now.getDate());
  const yesterday = new Date(now.getFullYear(), now.getMonth(), now.getDate() - 1);
  if (changed >= midnight) return `Today, ${time.format(changed)}`;
  if (changed >= yesterday) return `Yesterday, ${time.format(changed)}`;
  return (changed.getFullYear() === now.getFullYear() ? day : dayOfYear).format(changed);
}

/** White text needs a green a little darker than the accent to be read well. */
const BUTTON = `color-mix(in srgb, ${look.accent} 90%, black)`;

const STYLE = `
*{box-sizing:border-box;margin:0}
body{min-height:100vh;background:${look.canvas};color:${look.ink};font:15px/1.45 ${look.font};padding:max(28px,env(safe-area-inset-top)) max(20px,4vw) 48px}
main{max-width:1120px;margin:auto}
header{display:flex;flex-wrap:wrap;align-items:center;gap:16px 24px;margin-bottom:36px}
h1{display:flex;align-items:center;gap:10px;font-size:22px;font-weight:700;letter-spacing:-.01em;margin-right:auto}
h1 svg{width:34px;height:34px}
.new{display:flex;gap:4px;padding:4px;background:${look.rail};border-radius:${look.radius}px;box-shadow:${look.shadow};flex:0 1 420px;min-width:0}
.new input{flex:1;width:0;min-width:0;height:${look.target}px;border:0;border-radius:${look.radiusSmall}px;padding:0 14px;background:${look.surface};color:inherit;font:inherit;font-size:16px}
.new input:focus-visible{outline-offset:-3px}
.new input::placeholder{color:${look.quiet};opacity:1}
button{min-height:${look.target}px;border:0;border-radius:${look.radiusSmall}px;padding:0 18px;background:${BUTTON};color:#fff;font:inherit;font-weight:650;cursor:pointer;white-space:nowrap;transition:filter ${look.pageMotion}ms}
button:hover{filter:brightness(.92)}
:focus-visible{outline:3px solid ${look.active};outline-offset:2px}
details{position:relative}
summary{min-height:${look.target}px;display:flex;align-items:center;gap:5px;padding:0 14px;border-radius:${look.radiusSmall}px;cursor:pointer;list-style:none;max-width:min(280px,80vw);white-space:nowrap}
summary::-webkit-details-marker{display:none}
summary b{font-weight:650;overflow:hidden;text-overflow:ellipsis}
summary:hover,[open]>summary{background:${look.rail}}
details .new{position:absolute;z-index:1;top:calc(100% + 6px);right:0;width:min(340px,88vw)}
ul{list-style:none;padding:0;display:grid;grid-template-columns:repeat(auto-fill,minmax(min(100%,206px),1fr));gap:22px}
li{position:relative;display:flex;flex-direction:column;background:${look.surface};border-radius:${look.radius}px;box-shadow:${look.shadow};transition:transform ${look.pageMotion}ms}
li:hover{transform:translateY(-2px)}
li:target{outline:3px solid ${look.active};outline-offset:3px}
.picture{aspect-ratio:1;display:grid;place-items:center;overflow:hidden;border-radius:${look.radius}px ${look.radius}px 0 0;border-bottom:1px solid ${look.line};background:${look.canvas}}
.picture img{width:100%;height:100%;object-fit:cover;display:block}
.picture svg{width:84px;height:84px;filter:grayscale(1);opacity:.35}
.text{padding:13px 16px 15px;display:grid;gap:3px}
h2{font-size:15px;font-weight:650;overflow:hidden;text-overflow:ellipsis;white-space:nowrap}
h2 a{color:inherit;text-decoration:none}
h2 a::after{content:"";position:absolute;inset:0;border-radius:${look.radius}px}
h2 a:focus-visible{outline:0}
h2 a:focus-visible::after{outline:3px solid ${look.active};outline-offset:2px}
.text p{color:${look.quiet};font-size:13px}
.none{text-align:center;padding:9vh 20px;color:${look.quiet}}
.none svg{width:132px;height:132px;margin-bottom:10px}
.none h2{color:${look.ink};font-size:19px;margin-bottom:4px}
@media (max-width:560px){header{margin-bottom:26px}h1{flex:1}.new{flex:1 1 100%}
ul{gap:12px}li{flex-direction:row}.picture{width:112px;aspect-ratio:1;flex:none;border-radius:${look.radius}px 0 0 ${look.radius}px;border:0;border-right:1px solid ${look.line}}
.text{flex:1;min-width:0;align-content:center}}
@media (prefers-reduced-motion:reduce){*{transition:none!important}}
`;

/** A small map: the product's sign, and the picture of a map that has none yet. */
const BRANCHES: readonly [string, number][] = [
  ['#e66665', 10],
  ['#f47e43', 24],
  ['#076bb6', 38],
];
const branches = BRANCHES.map(
  ([color, y]) =>
    `<path fill="none" stroke="${color}" stroke-width="3" d="M17 24C29 24 22 ${y} 34 ${y}"/><rect x="31" y="${y - 5}" width="15" height="10" rx="4" fill="${color}"/>`,
).join('');
const SIGN = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 48 48" aria-hidden="true">${branches}<rect x="2" y="17" width="19" height="14" rx="5.5" fill="${look.ink}"/></svg>`;
const ICON = `data:image/svg+xml,${encodeURIComponent(SIGN)}`;

function mapCard({ key, name, changed, hasThumbnail }: MapSummary, now: Date): string {
  const title = escapeHtml(name);
  const picture = hasThumbnail
    ? `<img src="/UserSpace/Thumbnail/${key}?${changed.getTime()}" alt="" loading="lazy">`
    : SIGN;
  return `<li id="${key}"><div class="picture">${picture}</div><div class="text">
<h2 title="${title}"><a href="/UserSpace/Open/${key}">${title}</a></h2>
<p><time datetime="${changed.toISOString()}">${whenChanged(changed, now)}</time></p></div></li>`;
}

/** The page of stored maps, and of the name that others see. It works without a script. */
export function listPage(maps: readonly MapSummary[], person: string, now: Date): string {
  const cards = maps.map((map) => mapCard(map, now)).join('\n');
  const none = `<div class="none">${SIGN}<h2>No maps yet</h2><p>Give your first one a name, and begin.</p></div>`;
  return `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<title>Tessaly</title>
<meta name="viewport" content="width=device-width, initial-scale=1">
<meta name="theme-color" content="${look.canvas}">
<link rel="icon" href="${escapeHtml(ICON)}">
<style>${STYLE}</style>
</head>
<body>
<main>
<header>
<h1>${SIGN}Tessaly</h1>
<details>
<summary title="Change your name">You are <b>${escapeHtml(person)}</b></summary>
<form class="new" method="post" action="/UserSpace/Name">
<input name="name" aria-label="Your name, as others see it" value="${escapeHtml(person)}" maxlength="40" autocomplete="nickname" required>
<button>Change</button>
</form>
</details>
<form class="new" action="/UserSpace/New">
<input name="title" aria-label="Name of the new map" placeholder="Name of the new map" maxlength="200" autocomplete="off"${maps.length ? '' : ' autofocus'}>
<button>New map</button>
</form>
</header>
${maps.length ? `<ul aria-label="Your maps">\n${cards}\n</ul>` : none}
</main>
</body>
</html>
`;
}
