import {
  BackSide,
  BoxGeometry,
  CanvasTexture,
  Color,
  Mesh,
  MeshBasicMaterial,
  type Object3D,
  SRGBColorSpace,
} from 'three';

/** Folders of pictures for six skies, which come by turns. A host may serve other pictures there. */
const SKIES = ['skybox', 'SwedishRoyalCastle', 'Park2', 'Bridge2', 'Park3Med', 'pisa'] as const;
const SIDES = ['px', 'nx', 'py', 'ny', 'pz', 'nz'];

const SIZE = 100_000;
/** The colour of the map lies over every sky like haze, so that its texts can be read in front of it. Skies are light. */
const HAZE = { ofLightMaps: 0.5, ofDarkMaps: 0.75 };

let last = -1;

/** Creates the next sky. Each side shows once its picture has loaded; `changed` is called then. */
export function nextSky(globalUri: string, color: string, changed: () => void): Object3D {
  last = (last + 1) % SKIES.length;
  const folder = `${globalUri}textures/cube/${SKIES[last]}`;
  const materials = SIDES.map((side) => {
    // Drawn first of all, and then covered by everything.
    const look = { side: BackSide, depthTest: false, depthWrite: false, visible: false };
    const material = new MeshBasicMaterial(look);
    const picture = new Image();
    // Needed to read pictures of other sites. If a site doesn't allow that, the background stays plain.
    picture.crossOrigin = 'anonymous';
    picture.onload = () => {
      material.map = new CanvasTexture(hazy(picture, color));
      material.map.colorSpace = SRGBColorSpace;
      material.visible = true;
      material.needsUpdate = true;
      changed();
    };
    picture.src = `${folder}/${side}.jpg`;
    return material;
  });
  const box = new Mesh(new BoxGeometry(SIZE, SIZE, SIZE), materials);
  // From inside, pictures would be mirrored.
  box.scale.x = -1;
  box.renderOrder = -1;
  return box;
}

function hazy(picture: HTMLImageElement, color: string): HTMLCanvasElement {
  const canvas = document.createElement('canvas');
  canvas.width = picture.naturalWidth;
  canvas.height = picture.naturalHeight;
  const context = canvas.getContext('2d');
  if (!context) return canvas;
  context.drawImage(picture, 0, 0);
  const isLight = new Color(color).getHSL({ h: 0, s: 0, l: 0 }).l > 0.5;
  context.globalAlpha = isLight ? HAZE.ofLightMaps : HAZE.ofDarkMaps;
  context.fillStyle = color;
  context.fillRect(0, 0, canvas.width, canvas.height);
  return canvas;
}
