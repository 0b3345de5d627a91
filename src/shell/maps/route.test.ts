import { expect, test } from 'vitest';
import { parseRoute } from './route.ts';

const NEW = '00000000';

test.each([
  ['/Editor/Edit/k1/i1/TXlNYXA_', { flow: 'edit', mapKey: 'k1', instanceId: 'i1', title: 'MyMap' }],
  ['/Editor/Read/k1/i1/TXlNYXA_', { flow: 'read', mapKey: 'k1', instanceId: 'i1', title: 'MyMap' }],
  ['/Editor/Edit/k1/i1', { flow: 'undefinedCreate', mapKey: NEW, instanceId: NEW }],
  // The query belongs to no part of the path.
  ['/Editor/Create/TXlNYXA_?central=0#a', { flow: 'create', mapKey: NEW, title: 'MyMap' }],
  ['/editor/create/TXlNYXA_', { flow: 'undefinedCreate', mapKey: NEW }],
  [
    '/Editor/CreateFromTemplate/t9/TXlNYXA_',
    { flow: 'createFromTemplate', templateId: 't9', title: 'MyMap' },
  ],
  ['/Editor/CreateFromTemplate/t9', { flow: 'undefinedCreate', templateId: 't9' }],
  ['/editor/DEMO', { flow: 'demo', mapKey: NEW, user: 'demo' }],
  ['/Editor/DemoFromTemplate/t9?a=b', { flow: 'demoFromTemplate', templateId: 't9', user: 'demo' }],
  [
    '/Editor/AnonymousCreate/k9',
    { flow: 'anonymousCreate', mapKey: 'k9', instanceId: 'k9', user: 'anonymous' },
  ],
  [
    '/Editor/AnonymousCreateFromTemplate/t9/k9',
    {
      flow: 'anonymousCreateFromTemplate',
      templateId: 't9',
      mapKey: 'k9',
      instanceId: 'k9',
      user: 'anonymous',
    },
  ],
  ['/Editor/AnonymousCreateFromTemplate/t9', { flow: 'undefinedCreate', mapKey: NEW, user: 'anonymous' }],
  ['/', { flow: 'undefinedCreate', mapKey: NEW, instanceId: NEW }],
])('%s', (path, route) => {
  expect(parseRoute(`https://maps.test${path}`)).toMatchObject(route);
});
