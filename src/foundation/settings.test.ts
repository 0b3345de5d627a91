import { describe, expect, it } from 'vitest';
import { createProfile, createSettings } from './settings.ts';

describe('createSettings', () => {
  it('reads back what the shipped profiles say', () => {
    expect(createSettings()).toMatchObject({
      web: true,
      isInWebView: false,
      startFromQuery: true,
      advancedRelationships: false,
      spiderOn: false,
      imageResolver: true,
      imagesOffline64: false,
      dragThreshold: 5,
      glassenUrl: '/Editor/GlassenBig.html',
    });
    expect(createSettings(createProfile('android'))).toMatchObject({
      web: false,
      isInWebView: true,
      android: true,
      openKeyboardOnNewTopic: true,
      dragThreshold: 15,
      glassenUrl: 'GlassenBig.html',
    });
  });

  it('turns off what an object leaves out, and keeps addresses and numbers', () => {
    expect(createSettings({ globalUri: null })).toMatchObject({
      web: false,
      isInWebView: false,
      imageResolver: false,
      useSystemClipboard: false,
      globalUri: '/global/',
      dragThreshold: 5,
      quickTourConfirm: "Don't show Beginner's Guide again?",
    });
  });

  it('takes only true for some keys and any filled value for others', () => {
    const settings = createSettings({
      advancedRelationships: 'true',
      spider: 1,
      vivo: '',
      hideNotes: 'no',
      glassen: 4,
    });
    expect(settings).toMatchObject({
      advancedRelationships: false,
      spiderOn: true,
      vivoOn: false,
      hideNotes: true,
      imagesOffline64: true,
    });
  });

  it('follows a host that changes what the page offers; all else stays as it was at the start', () => {
    const profile = createProfile('browser');
    const settings = createSettings(profile);
    Object.assign(settings, createSettings(profile));
    const changes = { web: 0, guardian: false, saveStyleOnSaveButton: 1 };
    Object.assign(profile, changes, { spider: true, android: true, dragThreshold: 9 });
    expect(settings).toMatchObject({
      ...{ web: false, guardian: false, saveStyleOnSaveButton: true },
      ...{ isInWebView: false, spiderOn: false, android: false, dragThreshold: 5 },
    });
  });

  it.each([
    ['https://host/Editor/Create/x?style=5&central=0#top', 5, false],
    ['/Editor/Demo?Style=+12abc&CENTRAL=1', 12, true],
    ['??style=3&style=x&central', 3, true],
    ['/Editor/Demo?style=x&central=true', 27, false],
    ['/Editor/Demo', 27, true],
  ])('reads %s', (address, defaultMapStyle, defaultMapWithCentral) => {
    expect(createSettings(undefined, address)).toMatchObject({ defaultMapStyle, defaultMapWithCentral });
  });
});
