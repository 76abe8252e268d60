/** Has a running local cloud do something that only its control door offers, and answers what it says. */
export async function controlCloud(
  port = process.env.VD_CLOUD_PORT ?? 8640,
  operation,
  fields,
  method = 'POST',
) {
  const reply = await fetch(`http://127.0.0.1:${port}/control/${operation}`, {
    method,
    headers: { 'x-cloud-control': '1', 'content-type': 'application/json' },
    body: JSON.stringify(fields),
  }).catch(() => {
    throw new Error(`No local cloud answers on port ${port}. Start one with: npm run cloud`);
  });
  if (!reply.ok) throw new Error(await reply.text());
  return reply.json();
}
