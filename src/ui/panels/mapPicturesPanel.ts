/** The panel for the two pictures behind the map: a pattern at the very back, and an image over it. */
import { backend } from '../backend.ts';
import { ButtonRow } from '../choices/buttonRow.ts';
import { Slider } from '../choices/slider.ts';
import { onClick, show } from '../dom.ts';
import { stopSlides } from '../presenting/slidesBar.ts';
import type { BackgroundState } from '../selectionRecords.ts';
import type { Panels, Prepare } from './panels.ts';
import { PictureGrid, type PictureGridSettings } from './pictureGrid.ts';
import { connectTabs } from './tabs.ts';
import { NO_PICTURE } from './topicPicturesPanel.ts';

interface LayerPicture {
  readonly turns?: string | undefined;
  readonly placement?: string | undefined;
  readonly transparency?: string | undefined;
  readonly id: string | null;
}

interface PictureTab {
  /** Part of the ids of its tab's elements. */
  readonly name: 'pattern' | 'image';
  readonly kind: PictureGridSettings['kind'];
  readonly editButton: string;
  readonly removeButton: string;
  /** The photo editor's name for this layer. */
  readonly folder: string;
  groups: PictureGridSettings['groups'];
  /** Returns undefined while the map has no such picture. */
  current(state: BackgroundState): LayerPicture | undefined;
  choose(id: string): void;
  changeTurning(value: string): void;
  changePlacement(value: string): void;
  startTransparency(): void;
  previewTransparency(percent: string): void;
  changeTransparency(percent: string): void;
}

const LAYERS: readonly PictureTab[] = [
  {
    name: 'pattern',
    kind: 'bg',
    editButton: 'btnEditMapPattern',
    removeButton: 'btnRemoveMapPattern',
    folder: 'background',
    groups: () => backend.getGroupedBackgroundImages(),
    current: (state) =>
      state.hasbg
        ? {
            id: state.bguid,
            turns: state.bgIsTransformable,
            placement: state.bgImagePlacement,
            transparency: state.bgimageTransparency,
          }
        : undefined,
    choose: (id) => backend.changeBgImage(id),
    changeTurning: (value) => backend.changeBgIsTransformable(value),
    changePlacement: (value) => backend.changeBgImagePlacement(value),
    startTransparency: () => backend.startBgImageTransparency(),
    previewTransparency: (percent) => backend.previewBgImageTransparency(percent),
    changeTransparency: (percent) => backend.changeBgImageTransparency(percent),
  },
  {
    name: 'image',
    kind: 'fg',
    editButton: 'btnEditMapImage',
    removeButton: 'btnRemoveMapImage',
    folder: 'foreground',
    groups: () => backend.getGroupedImages(),
    current: (state) =>
      state.hasfg
        ? {
            id: state.fguid,
            turns: state.fgIsTransformable,
            placement: state.fgImageTransform,
            transparency: state.fgimageTransparency,
          }
        : undefined,
    choose: (id) => backend.changeFgImage(id),
    changeTurning: (value) => backend.changeFgIsTransformable(value),
    changePlacement: (value) => backend.changeFgImageTransform(value),
    startTransparency: () => backend.startFgImageTransparency(),
    previewTransparency: (percent) => backend.previewFgImageTransparency(percent),
    changeTransparency: (percent) => backend.changeFgImageTransparency(percent),
  },
];

class LayerTab {
  readonly slider: Slider;
  readonly #grid: PictureGrid;
  readonly #turning: ButtonRow;
  readonly #placement: ButtonRow;

  constructor(private readonly layer: PictureTab) {
    const { name, kind, editButton, removeButton, folder } = layer;
    const choose = (id: string) => {
      if (id === this.#currentId()) return;
      layer.choose(id);
      this.refresh();
    };
    this.#grid = new PictureGrid({
      holder: `map_${name}_library_container`,
      kind,
      groups: layer.groups,
      choose,
    });
    this.#turning = new ButtonRow(`map_${name}_overlay_transform`, layer.changeTurning);
    this.#placement = new ButtonRow(`map_${name}_overlay_placement`, layer.changePlacement);
    this.slider = new Slider({
      id: `map_${name}_transparency_slider`,
      start: layer.startTransparency,
      preview: layer.previewTransparency,
      choose: layer.changeTransparency,
    });
    onClick(editButton, () => backend.editImage(folder));
    onClick(removeButton, () => choose(NO_PICTURE));
  }

  open(): void {
    this.#grid.open();
  }

  refresh(): void {
    const picture = this.layer.current(backend.getMenuBG_States());
    this.#grid.mark([picture?.id ?? null]);
    this.#turning.show(picture?.turns);
    this.#placement.show(picture?.placement);
    this.slider.show(picture?.transparency);
    show(this.layer.editButton, picture !== undefined);
    show(this.layer.removeButton, picture !== undefined);
  }

  #currentId(): string | null | undefined {
    return this.layer.current(backend.getMenuBG_States())?.id;
  }
}

export function buildMapPicturesPanel(panels: Panels): Prepare {
  const tabs = LAYERS.map((layer) => new LayerTab(layer));
  const openGrids = () => {
    for (const tab of tabs) tab.open();
  };
  connectTabs('map_image_library_tabs', openGrids);
  panels.whenOpened('map_image_library_panel', () => {
    stopSlides();
    openGrids();
  });
  panels.whenSubmitting('map_image_library_panel', () => {
    for (const { slider } of tabs) slider.endDrag();
  });
  return () => {
    for (const tab of tabs) tab.refresh();
    return true;
  };
}
