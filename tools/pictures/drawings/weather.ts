/** Weather, put together from what the name tells: sun, clouds, rain, snow, thunder. */

const sun = (x: number, y: number, radius: number) => {
  let rays = '';
  for (let index = 0; index < 8; index++) {
    // Each ray is the same upright bar above the disc, turned about the centre in steps of 45
    // degrees. With a radius of 27 it runs from 43.7 to 34 units from the centre, which leaves a
    // gap around the disc.
    rays += `<rect x="${x - 3}" y="${y - radius * 1.62}" width="6" height="${radius * 0.36}" rx="3" transform="rotate(${index * 45} ${x} ${y})"/>`;
  }
  return `<g fill="#f9a825">${rays}</g><circle cx="${x}" cy="${y}" r="${radius}" fill="#fdc02f"/>`;
};

/** A cloud 76 wide and 46 high with its top left corner at (x, y). */
const cloud = (x: number, y: number, scale: number, color: string, shade: string) =>
  `<g transform="translate(${x} ${y}) scale(${scale})"><path fill="${color}" d="M18 46a17 17 0 0 1-2-33.800A24 24 0 0 1 60 14.500A16 16 0 0 1 59 46z"/>` +
  `<path fill="${shade}" d="M18 46a17 17 0 0 1-16.5-13c8 5 20 6 34 6s28-1 38.5-9A16 16 0 0 1 59 46z"/></g>`;

const drop = (x: number, y: number) =>
  `<path stroke="#2f8fe0" stroke-width="6" stroke-linecap="round" d="M${x} ${y}l-4 11"/>`;

const flake = (x: number, y: number) =>
  `<path stroke="#4aa7e8" stroke-width="3.6" stroke-linecap="round" d="M${x} ${y - 7}v14M${x - 6} ${y - 3.5}l12 7M${x + 6} ${y - 3.5}l-12 7"/>`;

const bolt = (x: number, y: number) =>
  `<path fill="#fbb117" stroke="#fbb117" stroke-width="2" stroke-linejoin="round" d="M${x + 4} ${y}l-13 18h8l-4 14l15-20h-8l5-12z"/>`;

export function weather(name: string): string {
  // Whole words are compared, in any order and case: "Cloud_Rain_2" gives cloud, rain and 2.
  const parts = name.toLowerCase().split('_');
  const has = (part: string) => parts.includes(part);
  // Without a cloud the other words have no effect, and the picture is a plain sun.
  if (!has('cloud')) return sun(50, 50, 27);

  const falling = has('rain') || has('snow') || has('thunder');
  const second = has('2');
  // The cloud moves up when something falls from it, to leave room below.
  const top = falling ? 20 : 32;
  // Thunder darkens the cloud, and so does rain with a "2", unless the sun shines too.
  const stormy = has('thunder') || (has('rain') && second && !has('sun'));
  const [color, shade] = stormy ? ['#8b9bb0', '#72839a'] : ['#c5d5e6', '#a9bfd6'];

  let picture = '';
  // Sun and second cloud are painted first, so that the main cloud covers part of them.
  if (has('sun')) picture += second ? sun(63, top + 8, 19) : sun(34, top + 6, 17);
  else if (second) picture += cloud(38, top - 10, 0.72, '#a3b6cb', '#a3b6cb');
  picture += second && has('sun') ? cloud(6, top + 6, 1, color, shade) : cloud(12, top + 4, 1, color, shade);

  // When something falls, this is 78. The cloud then starts at 24 and ends at 70, and a drop
  // reaches down to 89.
  const low = top + 58;
  // Thunder leaves the middle free for the bolt.
  const places = has('thunder') ? [24, 76] : second ? [24, 42, 60, 78] : [32, 52, 72];
  if (has('rain')) picture += places.map((x) => drop(x, low)).join('');
  if (has('snow')) picture += places.map((x) => flake(x, low + 6)).join('');
  if (has('thunder')) picture += bolt(48, low - 10);
  return picture;
}
