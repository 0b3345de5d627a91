/*
 * Builds the stylesheet of the page of maps as one string, once, when the module loads. Colors,
 * sizes and fonts from `look` are filled in first, and then the closing `replace` hands each
 * number before `px` to `inRem`, also those in the media and container conditions; a minus sign
 * stays outside the match, so `-3px` passes on 3. The selectors rely on the markup and script of
 * the page: an empty `ul` holds the place of a list that is still folded, and the class `open`
 * lifts `content-visibility`, which would otherwise cut off a menu reaching beyond its list.
 */
import { inRem, look } from '../../src/foundation/colors/look.ts';
import { LOGO_ADDRESS } from './logo.ts';

/** White text needs a green a little darker than the accent to be read well, and so does green text on `look.chosen`. */
const BUTTON = `color-mix(in srgb, ${look.accent} 85%, black)`;
/**
 * Colors the text of the `row` button, which deletes a map. That button has no fill of its own, so
 * this has to be readable both on `look.surface`, the ground of the menu, and on `look.rail`,
 * which lies behind it while the mouse is over it. The class selector outweighs the plain `button`
 * rule, whose white text would otherwise apply here.
 */
const DANGER = '#b3261e';

/** Written in pixels, but sent in a unit that grows with the size of text chosen in the browser, as the editor's tools do. */
export const LIST_STYLE = `
* { box-sizing: border-box; margin: 0 }
body { min-height: 100vh; padding: max(24px, env(safe-area-inset-top)) max(16px, 4vw) 48px; background: ${look.canvas}; color: ${look.ink}; font: 15px/1.45 ${look.font} }
header, main { max-width: 1120px; margin: auto }
header { display: flex; flex-wrap: wrap; align-items: center; gap: 12px; margin-bottom: 28px; container-type: inline-size }
h1 { display: flex; align-items: center; gap: 10px; font-size: 22px; font-weight: 700; letter-spacing: -.01em }
h1 svg { width: 34px; height: 34px }

button, summary { min-height: ${look.target}px; border-radius: ${look.radiusSmall}px; cursor: pointer; white-space: nowrap }
button { border: 0; padding: 0 18px; background: ${BUTTON}; color: #fff; font: inherit; font-weight: 650; transition: filter ${look.pageMotion}ms }
button:hover { filter: brightness(.92) }
:focus-visible { outline: 3px solid ${look.accent}; outline-offset: 2px }
.field { display: flex; flex-wrap: wrap; gap: 4px; padding: 4px; background: ${look.rail}; border-radius: ${look.radius}px }
.field input { flex: 999 150px; min-width: 0; height: ${look.target}px; border: 0; border-radius: ${look.radiusSmall}px; padding: 0 14px; background: ${look.surface}; color: inherit; font: inherit; font-size: 16px }
.field button { flex: 1 }
.field input:focus-visible { outline-offset: -3px }
.field input::placeholder { color: ${look.quiet}; opacity: 1 }

.new { max-width: 560px; margin: 0 auto 40px }
.new .field { box-shadow: ${look.shadow} }
.starts { display: flex; flex-wrap: wrap; align-items: center; justify-content: center; gap: 4px 6px; margin-top: 10px; color: ${look.quiet}; font-size: 14px }
.starts button { padding: 0 12px; background: none; color: ${BUTTON}; font-weight: 600 }
.starts #tour { background: ${look.chosen} }
.starts button:hover { background: ${look.chosen}; filter: none }

details { position: relative }
summary { display: flex; align-items: center; gap: 5px; padding: 0 14px; list-style: none }
summary::-webkit-details-marker { display: none }
summary:hover, [open] > summary { background: ${look.rail} }
.person { margin-left: auto }
.person summary { max-width: min(280px, 50vw) }
summary b { font-weight: 650; overflow: hidden; text-overflow: ellipsis }
/* Where text is large for the window, a name that doesn't fit beside "You are" stands below it. */
@container (max-width: 260px) {
  .person, .person summary { max-width: 100% }
  .person summary { flex-wrap: wrap; padding-block: 6px }
}
.menu { position: absolute; z-index: 2; scroll-margin: 12px; top: calc(100% + 6px); right: 0; width: min(320px, 86vw); border-radius: ${look.radius}px; background: ${look.surface}; box-shadow: ${look.shadow} }
.menu.field { background: ${look.rail} }

#news { display: flex; flex-wrap: wrap; align-items: center; justify-content: end; gap: 6px 16px; width: fit-content; max-width: 100%; margin: 0 auto 32px; padding: 6px 6px 6px 18px; min-height: 56px; background: ${look.ink}; color: #fff; border-radius: ${look.radius}px; box-shadow: ${look.shadow} }
#news p { flex: 1; min-width: min(50vw, 240px); overflow-wrap: anywhere; padding-right: 12px }
#news button { background: #fff; color: ${look.ink} }
#news a { flex: none; padding: 11px 12px; color: #fff; font-weight: 650 }

#finder { display: flex; align-items: center; gap: 16px; margin-bottom: 22px }
#finder[hidden] { display: none }
#finder input { appearance: none; width: min(100%, 320px); height: ${look.target}px; border: 1px solid ${look.line}; border-radius: ${look.radiusSmall}px; padding: 0 14px; background: ${look.surface}; color: inherit; font: inherit; font-size: 16px }
#finder input::placeholder, #finder p { color: ${look.quiet}; opacity: 1 }

ul { list-style: none; display: grid; grid-template-columns: repeat(auto-fill, minmax(min(100%, 206px), 1fr)); gap: 22px; margin: 0 -16px; padding: 0 16px 22px }
ul + ul, noscript ul { content-visibility: auto; contain-intrinsic-height: auto 4000px }
ul:empty { height: 4000px }
ul.open { content-visibility: visible }
li { position: relative; display: flex; flex-direction: column; background: ${look.surface}; border-radius: ${look.radius}px; box-shadow: ${look.shadow}; transition: transform ${look.pageMotion}ms }
li:hover { transform: translateY(-2px); z-index: 1 }
li:target { outline: 3px solid ${look.active}; outline-offset: 3px; scroll-margin-top: 50vh }
.picture { aspect-ratio: 1; display: grid; place-items: center; overflow: hidden; border-radius: ${look.radius}px ${look.radius}px 0 0; border-bottom: 1px solid ${look.line}; background: ${look.canvas} }
.picture img { width: 100%; height: 100%; object-fit: cover; display: block }
.picture:empty::before { content: ""; width: 84px; height: 84px; background: url("${LOGO_ADDRESS}"); filter: grayscale(1); opacity: .35 }
.text { display: grid; gap: 3px; flex: 1; min-width: 0 }
.foot { display: flex; gap: 4px; padding: 13px 4px 15px 16px }
h2 { display: -webkit-box; -webkit-line-clamp: 2; -webkit-box-orient: vertical; font-size: 15px; font-weight: 650; overflow: hidden; overflow-wrap: anywhere }
h2 a { color: inherit; text-decoration: none }
/* Names run as their first letter does, whatever stands around them. */
h2 a, b, input { unicode-bidi: plaintext }
h2 a::after { content: ""; position: absolute; inset: 0; border-radius: ${look.radius}px }
h2 a:focus-visible { outline: 0 }
h2 a:focus-visible::after { outline: 3px solid ${look.accent}; outline-offset: 2px }
.text p { color: ${look.quiet}; font-size: 13px }
.damaged p a { position: relative; display: inline-block; color: ${BUTTON}; font-weight: 600; padding: 4px 0 }

details.more { position: static }
a.more, .more summary { position: relative; display: grid; place-content: center; flex: none; width: ${look.target}px; height: ${look.target}px; padding: 0; border-radius: ${look.radiusSmall}px; color: ${look.icon}; text-decoration: none }
a.more:hover { background: ${look.rail} }
a.more::before, .more summary::before { content: "\\2022\\2022\\2022"; font-size: 17px; letter-spacing: 1px; transform: rotate(90deg) }
.more .menu { top: calc(100% - 8px); left: 4px; right: 4px; width: auto }
.more .field { margin: 4px 4px 0 }
.more .field input { flex-basis: 100% }
.row { width: calc(100% - 8px); margin: 4px; padding: 0 14px; background: none; color: ${DANGER}; text-align: left }
.row:hover { background: ${look.rail}; filter: none }

.none { text-align: center; padding: 6vh 20px; color: ${look.quiet} }
.none svg { width: 132px; height: 132px; margin-bottom: 10px }
.none h2 { display: block; color: ${look.ink}; font-size: 19px; margin-bottom: 4px }
.none a { display: inline-block; padding: 11px; color: ${BUTTON}; font-weight: 600 }

@media (max-width: 560px) {
  .new { margin-bottom: 28px }
  ul { gap: 12px }
  li { flex-direction: row }
  .picture { flex: none; width: 104px; border: 0; border-right: 1px solid ${look.line}; border-radius: ${look.radius}px 0 0 ${look.radius}px }
  .foot { flex: 1; min-width: 0; align-items: center }
  .starts { gap: 0 }
  .starts button { padding: 0 9px }
}
@media (forced-colors: active) {
  button, .field input, li, .menu, #news { border: 1px solid CanvasText }
}
@media (prefers-reduced-motion: reduce) { * { transition: none !important } }
`.replace(/([\d.]+)px/g, (_, pixels) => inRem(Number(pixels)));
