def greet(name):
	return f"你好，{name}"


print(greet("海边"))
