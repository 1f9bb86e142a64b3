import { expect, test } from 'vitest'
import { serveDealerE2eFixture } from './fixture'

test('the page that replaces a site in automated tests shows the question as text', async () => {
  const page = await serveDealerE2eFixture(
    `dealer://e2e/google?q=${encodeURIComponent('a <b> & </script>')}`,
  ).text()
  expect(page).toContain('<title>google e2e</title>')
  expect(
    page.match(/<p>a &lt;b&gt; &amp; &lt;\/script&gt; deterministic fixture text \d+<\/p>/g),
  ).toHaveLength(18)
  // The one match is the page's own end tag. In the script's record, `<` is written as an escape.
  expect(page.match(/<\/script>/g)).toHaveLength(1)
})

test('an address without a site gives an unknown site, and another host gives an error', async () => {
  expect(await serveDealerE2eFixture('dealer://e2e/').text()).toContain('data-source="unknown"')
  expect(serveDealerE2eFixture('dealer://other/google').status).toBe(404)
})
