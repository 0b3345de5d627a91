import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { type EntryPointName, entryPoints } from '../src/shell/entryPoints.ts';
import { call, openNewMap } from './testing/editor.ts';
import { useProduct } from './testing/service.ts';

const product = useProduct();
